#pragma once
// Buttons, check boxes and other controls of other programs, which don't run here: pictures that can be clicked.
#include "core/base/types.h"

#include <QByteArray>
#include <QImage>
#include <QString>

namespace drawing {
class AbstractShape;
}

struct ControlContent {
    QString program; ///< "Forms.TextBox.1"; its class id where nobody here knows the name
    QByteArray storage; ///< as old documents hold it; empty when the control is told by names and values
};

ControlContent contentOfControl(const drawing::AbstractShape *control);

/// In pixels of a screen, whatever its size on the page.
QImage paintButton(const QString &caption, const QSizeF &points);
/// Makes a picture the command button of that name, as other programs have it.
void makeButton(drawing::AbstractShape *picture, const QString &name, const QByteArray &png);
