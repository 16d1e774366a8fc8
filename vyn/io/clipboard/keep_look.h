#pragma once
#include <QByteArray>

namespace drawing {
class IThemeAgent;
}

/// Copied shapes with the colours and fonts of the design that they come from written out, so that they look the same in
/// any other one. The package itself when it can't be read.
QByteArray withOwnLook(const QByteArray &package);

/// The same for charts alone, in a package that holds no pages. Those that have a theme of their own keep it.
QByteArray withThemeInCharts(const QByteArray &package, drawing::IThemeAgent *theme);
