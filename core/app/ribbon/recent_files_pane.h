#pragma once
#include <QStringList>

class QWidget;

/// The files as large rows, for the file menu. What only the disk knows of them comes when it answers.
QWidget *recentFilesPane(const QStringList &files, QWidget *parent);
