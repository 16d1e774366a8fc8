#pragma once
#include <QString>

#include <vector>

struct IPresentation;

/// What older programs will miss in a presentation, or show without letting anybody change it.
namespace KCompatibilityChecker {

/// A line for people. Those without places are headings.
struct Line {
    QString text, places; ///< numbers of slides
};
/// Empty when nothing gets lost.
std::vector<Line> check(IPresentation *presentation);

}
