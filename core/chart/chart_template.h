#pragma once
// Looks of charts kept in files, for other charts: kind, formats and pictures, without data.
#include "core/chart/chart_layer.h"

namespace chart {

/// Of the user; made when there is none.
QString templateFolder();
/// A name without a folder lies in that one; ".crtx" is added when it is missing.
QString templatePath(const QString &name);
HRESULT saveTemplate(const KCTChartLayer &chart, const QString &path);
/// Within the caller's step. E_FAIL when the file holds no chart.
HRESULT applyTemplate(KCTChartLayer &chart, const QString &path);
/// For pictures of it; null when the file holds none.
std::unique_ptr<Node> readTemplate(const QString &path);

}
