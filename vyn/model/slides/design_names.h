#pragma once
#include "core/base/types.h"

#include <QString>

struct IMaster;
struct ISlideBase;

/// As files name it, and people layouts.
QString pageName(ISlideBase *page);
/// The same of a design.
QString designName(IMaster *master);
bool isDesignNameTaken(const QString &name, IMaster *by);
/// "1_Office" when there is an Office already.
HRESULT giveUniqueDesignName(IMaster *master, const QString &wanted);
/// "Office" of "1_Office", as copies of designs and layouts are called.
QString nameWithoutNumber(const QString &name);
