#pragma once

void registerDialogs();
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
    registerChartTypes();
    registerChartData();
    registerDiagramLayouts();
    registerDiagramTexts();
    registerEffectOptions();
    registerSlidePreview();
}
