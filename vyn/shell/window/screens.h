#pragma once
#include <Qt>

class QScreen;
class QWidget;

/// Shows a top-level window on a display. A window that fills one display doesn't leave it by itself.
void showOnScreen(QWidget *window, QScreen *screen, Qt::WindowStates states);
