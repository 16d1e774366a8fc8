#pragma once
#include "core/base/ptr.h"

#include <QStringList>

struct INamedSlideShows;
struct IPresentation;

/// The reference of a page leads to a file beside it: it is neither an address nor a full path.
bool isRelativeReference(const QString &reference);

/// The shows that a presentation offers besides all of its slides; null before there was one.
zbase::tv_stdptr<INamedSlideShows> customShowsOf(IPresentation *presentation);
QStringList customShowNames(IPresentation *presentation);
/// Thousands of shapes may lead to shows: the list of all names would take long for each.
bool hasCustomShow(IPresentation *presentation, const QString &name);
