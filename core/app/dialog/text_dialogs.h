#pragma once
#include "core/base/ptr.h"
#include "core/text/text_range.h"

#include <QList>

/// What a dialog about text works on: the object when it is an IKTextRange, else the selected part of the text that is
/// being edited, else the texts of the selected shapes.
QList<zbase::tv_stdptr<IKTextRange>> textsToFormat(IUnknown *object);
