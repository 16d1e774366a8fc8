/*
 * Declares the four factories that hand out objects for a chart's axis title, chart title, legend
 * and unit label through out, reporting by HRESULT.
 */
#pragma once
#include "vyn/automation/charts/chart_object.h"

HRESULT createAxisTitle(IKCoreObject *parent, chart::KCTChartLayer *chart, int64_t axis, oldapi::ZavAxisTitle **out);
HRESULT createChartTitle(IKCoreObject *parent, chart::KCTChartLayer *chart, oldapi::ZavChartTitle **out);
HRESULT createLegend(IKCoreObject *parent, chart::KCTChartLayer *chart, oldapi::ZavLegend **out);
HRESULT createUnitLabel(IKCoreObject *parent, chart::KCTChartLayer *chart, int64_t axis, oldapi::ZavDisplayUnitLabel **out);
