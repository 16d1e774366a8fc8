#pragma once
#include "vyn/commands/insert/insert.h"

struct ISlide;

/// The slide that people come to, the first one of a show. Null for none.
ISlide *slideOfPlace(IPresentation *presentation, const LinkValue &value);
/// "3. Title", or "(3)Title" for a slide that shows pass over. The index counts from 0.
QString slideCaption(IPresentation *presentation, int index, const char *gap = " ");
/// Where it leads, for people to see, also when the presentation has a drawn name for that.
QString shownAddress(IPresentation *presentation, const QString &address);
/// What stands for a new link unless people write something else: in forms of others no folder of theirs.
QString wordsForAddress(IPresentation *presentation, const QString &address);
