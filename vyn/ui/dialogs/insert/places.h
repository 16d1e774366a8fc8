#pragma once
#include "vyn/commands/insert/insert.h"

struct ISlide;

/// The slide that people come to, the first one of a show. Null for none.
ISlide *slideOfPlace(IPresentation *presentation, const LinkValue &value);
/// "3. Title", or "(3)Title" for a slide that shows pass over. The index counts from 0.
QString slideCaption(IPresentation *presentation, int index, const char *gap = " ");
