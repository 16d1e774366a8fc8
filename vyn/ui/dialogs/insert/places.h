#pragma once
#include "vyn/commands/insert/insert.h"

class QTreeWidget;
struct ISlide;

/// First and last slide, neighbours, all slides by their titles and the custom shows; the link's own place is current.
void fillWithPlaces(QTreeWidget *tree, IPresentation *presentation, const LinkValue &link);
/// Where the current item leads; false when that is nowhere.
bool placeIn(const QTreeWidget *tree, LinkValue *value);
/// The slide that people come to, the first one of a show. Null for none.
ISlide *slideOfPlace(IPresentation *presentation, const LinkValue &value);
/// "3. Title", or "(3) Title" for a slide that shows pass over.
QString nameOfSlide(IPresentation *presentation, int index);
QStringList customShows(IPresentation *presentation);
