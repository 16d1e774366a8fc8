#pragma once

void registerChartMarkup();
void registerChartControl();

/// Files and panes know charts. Once, by registerParts().
inline void registerCharts()
{
    registerChartMarkup();
    registerChartControl();
}
