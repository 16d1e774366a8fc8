#pragma once
#include <QStringList>

class QWidget;

/// zMessageBox with something to tick below its text; nothing when `tick` is empty.
int zTickBox(QWidget *parent, const QString &text, uint32_t flags, const QStringList &buttonTexts, const QString &tick, bool *isTicked);
