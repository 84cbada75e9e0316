// What the value of an attribute means to people: its definition says so, and texts are made by it.
#pragma once

enum class ValueKind {
    none, // a name without more: the value is written as it is
    // booleans; true is "left" in the last one
    trueFalse,
    yesNo,
    onOff,
    leftRight,
    // reals
    distance,
    number,
    station,
    elevation,    // depths too
    slope,        // stored as a ratio, shown as percent
    percentSlope, // stored as percent
    percentage,   // stored as a ratio, shown as percent
    angle,        // stored in radians, shown in degrees
    area,
    volume,
    ratio, // 6 is "6:1"
    // texts and places
    text,
    nameText,
    nameTemplate,
    font,
    point,
    // whole numbers
    integer,
    lineweight, // hundredths of a millimetre
    choice,
    colour,
    // references, shown by the object's name
    object,
    objectList,
    style,
    labelStyle,
    layer,
    textStyle,
};
