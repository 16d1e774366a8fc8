#pragma once
// What pages that offer slides are told of the presentation, so that theirs match. No texts and no names of people.
#include <QJsonObject>

struct IPresentation;
struct ISlide;

/// Colours and fonts of the slide's design, else of the first one.
QJsonObject themeInfoJson(IPresentation *presentation, ISlide *slide);
/// Of the slide, else of the first design: 1 and 2 light, 4 and 3 dark.
int backgroundMode(IPresentation *presentation, ISlide *slide);
/// Designs and slides that came from such pages, by their numbers there: "theme_tdxs" and "slide_tdxs". Those in use come first.
QJsonObject templateIdsMap(IPresentation *presentation, ISlide *slide);
/// A script that leaves it all in window.PresInfos.
QString presentationInfoScript(IPresentation *presentation, ISlide *slide);
