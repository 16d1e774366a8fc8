#pragma once
#include <QString>

class KVPresentation;
class QWidget;

/// Shows all slides to tick, beginning with those of the text. Answers their numbers, as "1-3,7"; null when the user
/// changed his mind.
QString pickSlideNumbers(KVPresentation *presentation, const QString &text, QWidget *parent);

/// The numbers of a text that may run backwards or say a slide twice, in order.
QVector<int> tickedSlides(KVPresentation *presentation, const QString &text);
/// "1-3,7" of numbers in order.
QString textOfNumbers(const QVector<int> &numbers);
