#pragma once
// How formats of slide shapes are found: a placeholder without a look of its own shows that of what it follows.
class KFillFormat_Imp;
class KLineFormat_Imp;
class KShapeEffectListComfunctions;
class KThreeDFormatImpComfunctions;

KFillFormat_Imp *slideFills();
KLineFormat_Imp *slideLines();
KShapeEffectListComfunctions *slideEffects();
KThreeDFormatImpComfunctions *slideThreeD();
