#pragma once
// What the texts of links mean.
#include "vyn/model/records/action_settings.h"

#include <QString>

struct IPresentation;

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
