#pragma once
class QString;
class QWidget;
struct KDeviceMode;

/// What the printer itself lets people choose. True when they confirmed; then it holds for this run of the program.
bool ShowPrinterProperties(const QString &printer, KDeviceMode *mode, QWidget *parent);
