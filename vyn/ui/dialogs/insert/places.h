#pragma once
#include "vyn/commands/insert/insert.h"

class QTreeWidget;
struct ISlide;

/// First and last slide, neighbours, all slides by their titles and the custom shows; the link's own place is current.
void fillWithPlaces(QTreeWidget *tree, IPresentation *presentation, const LinkValue &link);
/// Where the current item leads; false when that is nowhere.
bool placeIn(const QTreeWidget *tree, LinkValue *value);
/// The slide of the presentation to which a link leads from anywhere; null for others.
ISlide *slideOfLink(IPresentation *presentation, const LinkValue &link);
/// "3. Title"
QString nameOfSlide(IPresentation *presentation, int index);
QStringList customShows(IPresentation *presentation);
