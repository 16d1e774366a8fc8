#pragma once

/// Panes show shapes that lie in charts. Once, by registerParts().
void registerChartShapes();
