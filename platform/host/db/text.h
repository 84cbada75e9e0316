#pragma once

#include "platform/host/db/entity.h"

#include <string>
#include <vector>

/// Text of one or more lines. Its size depends on words and height only, never on fonts: a character is 0.7 of the
/// height wide, lines are 5/3 of the height apart.
class CxDbMText : public CxDbEntity {
public:
    std::string contents;
    CxGePoint3d location;
    double textHeight = 0.2;
    double width = 0; // where lines are wrapped; 0: nowhere
    double rotation = 0;
    int attachment = 1; // the point of the text that is at the location: 1 to 9, row by row from the top left
    CxDbObjectId textStyle;
    bool backgroundFill = false;
    /// What is hidden behind the text reaches (backgroundScale - 1) / 2 of its height beyond it on each side.
    double backgroundScale = 1.5;

    std::vector<std::string> lines() const;
    /// The width of the text; 0 for an empty one, as is the height.
    double actualWidth() const;
    double actualHeight() const;
    /// The lower left, lower right, upper right and upper left corner, each farther out by the margin.
    CxGePoint3dArray corners(double margin = 0) const;

    void setDatabaseDefaults(CxDbDatabase* drawing = nullptr) override;
    bool subWorldDraw(CxGiWorldDraw& out) override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const override;
    /// Transforms the text; one that is mirrored stays readable. eNotUniform: the letters would be slanted.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;
};
