#pragma once
#include <QString>

#include <functional>

class Asker;
class QWidget;

/// For questions: the desk, where people click there, not the audience's display.
QWidget *windowOfSpeaker(QWidget *show);

/// What a click on a link does while a show runs: another presentation is shown at once and makes way again when it
/// ends, everything else goes through the gate. opened: called unless people decide against it or it fails.
void followShowLink(QWidget *show, const QString &address, const Asker &asker, const std::function<void()> &opened = {});
