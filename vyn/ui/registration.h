#pragma once

void registerDialogs();
void registerTableSizeDialog();
void registerChartTypes();
void registerChartData();
void registerDiagramLayouts();
void registerDiagramTexts();
void registerEffectOptions();
void registerSlidePreview();

/// Commands ask through dialogs and windows. Once, by registerParts().
inline void registerUserInterface()
{
    registerDialogs();
    registerTableSizeDialog();
    registerChartTypes();
    registerChartData();
    registerDiagramLayouts();
    registerDiagramTexts();
    registerEffectOptions();
    registerSlidePreview();
}
