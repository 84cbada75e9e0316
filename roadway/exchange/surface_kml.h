// Corridor surfaces for globe viewers, which only other modules export.
#pragma once

class RvcDbCorridor;
class RvcFilename;

/// Writes the first surface that the corridor has in its drawing as KML, a polygon for each triangle: longitude,
/// latitude, elevation as it is. Without a surface, or in a drawing that has no coordinate system, the folder in the
/// file is empty. False: the file cannot be written.
bool exportCorridorSurfaceToKml(const RvcDbCorridor& corridor, const RvcFilename& file);
