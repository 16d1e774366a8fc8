#pragma once
// What the texts of links mean.
#include <QString>

struct IPresentation;

/// By the numbers of scripts and files.
enum ShowAction : int {
    NoAction = 0,
    NextSlide = 1,
    PreviousSlide,
    FirstSlide,
    LastSlide,
    LastSlideViewed,
    EndShow,
    OpenLink,
    RunMacro,
    RunProgram,
    CustomShow,
    RunVerb,
    PlayMedium
};

/// The kinds of links that old files tell apart.
enum LinkKind : int { ToFirstSlide = 6, ToSlide = 7, ToWeb = 8, ToPresentation = 9, ToFile = 10, NoLinkKind = 255 };

/// Hosts that people write without "http://" get it.
QString completeHyperlinkAddress(const QString &typed);
LinkKind classifyHyperlinkAddress(const QString &address);

/// Where a link in a presentation leads: one of the jumps, or a slide as "id,number,title".
struct JumpTarget {
    ShowAction action = NoAction; ///< NoAction: there is no such place
    QString place;
    LinkKind kind = NoLinkKind;
};
/// People name slides by number and title, too.
JumpTarget classifyJumpTarget(IPresentation *presentation, const QString &place);
/// As the place of a link; empty outside of the presentation. The index counts from 0.
QString placeOfSlide(IPresentation *presentation, int index);
/// The same place with the number and title that its slide has by now.
QString placeNow(IPresentation *presentation, const QString &place);
