#pragma once
class QString;
class QWidget;

/// Name, version and sign of the program, and what it is in one line.
void showAboutBox(QWidget *parent, const QString &what);
