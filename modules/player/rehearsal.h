#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"

#include <QRect>

#include <vector>

class QPainter;
struct IKApplication;
struct IKPresentationInfo;

/// Slides in the order in which they were rehearsed, with their milliseconds. One may come several times.
using SlideTimes = std::vector<std::pair<zbase::tv_stdptr<ISlide>, int>>;

int totalTime(const SlideTimes &times);
void paintRehearsal(QPainter *painter, const QRect &bar, int slide, int total);
/// Asks whether the slides shall advance by these times from now on.
void keepTimes(IKPresentationInfo *document, IKApplication *application, const SlideTimes &times);
