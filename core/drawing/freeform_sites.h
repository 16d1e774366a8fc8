#pragma once

namespace drawing {

class CustomGeometry2D;

/// Connectors dock at the points of all its outlines.
void addFreeformConnectionSites(CustomGeometry2D &geometry);

}
