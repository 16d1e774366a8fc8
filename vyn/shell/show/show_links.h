#pragma once
#include "vyn/show/player/slide_actions.h"

class Asker;
class QWidget;

/// For questions: the desk, where people click there, not the audience's display.
QWidget *windowOfSpeaker(QWidget *show);

/// What a click on a link does while a show runs: another presentation is shown at once and makes way again when it
/// ends, everything else goes through the gate.
void followShowLink(QWidget *show, const ClickedLink &link, const Asker &asker);
