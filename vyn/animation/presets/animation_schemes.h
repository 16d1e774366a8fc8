#pragma once
#include "core/base/types.h"

#include <QString>

struct ISlideBase;

/// Ready-made animations of a page's title and text, with its transition: resources/res/tables/animation_schemes.txt. They
/// are numbered from 1; 0 stands for none.
constexpr int AnimationSchemeCount = 33;
QString animationSchemeName(int scheme);
/// What it does to transition, title and text, a line for each.
QString animationSchemeTip(int scheme);

/// Takes the place of what moves title and text now; what moves other shapes stays. Within the caller's step.
/// E_INVALIDARG for schemes that don't exist, E_FAIL when there is nothing on the page that the scheme would move.
HRESULT applyAnimationScheme(ISlideBase *page, int scheme);
/// -1: the page moves otherwise. Slides without animations of their own have that of their layout or master.
int recognizeAnimationScheme(ISlideBase *page);
