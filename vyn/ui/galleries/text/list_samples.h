#pragma once
// The lists that people choose from, and how they are shown.
#include <QColor>
#include <QString>
#include <QVector>

class QPainter;
class QRect;

struct ListSample {
    int sign = -1; ///< character or numbering style
    QString font, name; ///< bullets alone have names
};

/// From config/vynlist.cfg.
const QVector<ListSample> &bulletSamples();
const QVector<ListSample> &numberSamples();
/// "Arrow Bullets", "a), b), c)"
QString nameOfSample(const ListSample &sample, bool isNumbers);
/// -2 for names that nobody knows. "ArabicPeriod" is 3.
int numberingStyleFromName(const QString &name);

// Three lines of a list as it will look; grey strokes stand for the text.
void drawBulletSample(QPainter *painter, const QRect &rect, const ListSample &sample, const QColor &color);
void drawNumberingSample(QPainter *painter, const QRect &rect, int style, int first, const QColor &color);
