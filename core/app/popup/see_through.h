#pragma once

class QWidget;

/// Only what the window paints is seen of it, whatever shape that has: also on desktops that mix no windows, which
/// would show black around it.
void seeThrough(QWidget *window);
