#pragma once
#include <QPainterPath>

/// The edge around each word of letters that lie over one another where they join, such as Arabic ones.
QPainterPath txAroundWords(const QPainterPath &letters);
