// Pictures for people.
#pragma once

#include "platform/host/gi/picture.h"

#include <string>

enum class PictureGround {
    screen, // dark, as designers know it
    paper,  // white: what is white on a screen is black
};

/// The picture as an SVG image of the view's window. Colours that could hardly be told from the ground come stronger.
///
/// Lines have the colour, weight and dashes of their traits, or of their layer. In a 2-D wireframe everything lies in
/// drawing order, and of faces their edges are shown; other visual styles show faces with light and shade, and what
/// lies behind them is hidden.
std::string toSvg(const Picture& picture, const View& view, PictureGround ground = PictureGround::screen);
