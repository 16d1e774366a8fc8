// Draws moments of all transitions between two sample slides: transitionsheet OUT.png
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/show/player/transition_painter.h"

#include <QGuiApplication>
#include <QPainter>

#include <cstdio>

static QImage sample(const QColor &color, const QString &letter)
{
    QImage image(160, 90, QImage::Format_RGB32);
    image.fill(color);
    QPainter painter(&image);
    painter.setPen(Qt::white);
    painter.setFont(QFont(QStringLiteral("Sans"), 40));
    painter.drawText(image.rect(), Qt::AlignCenter, letter);
    return image;
}

int main(int argc, char **argv)
{
    if (argc < 2) {
        std::fprintf(stderr, "transitionsheet OUT.png\n");
        return 1;
    }
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const std::pair<int, int> ranges[] = { { 258, 258 }, { 769, 770 }, { 1025, 1026 }, { 1281, 1288 }, { 1537, 1537 },
        { 1793, 1793 }, { 2049, 2056 }, { 2305, 2306 }, { 2565, 2568 }, { 2817, 2820 }, { 3073, 3074 }, { 3585, 3588 },
        { 3845, 3861 }, { 3884, 3885 }, { 3914, 3914 }, { 3922, 3922 } };
    const QImage from = sample(QColor(0x2a, 0x5c, 0x9a), QStringLiteral("A"));
    const QImage to = sample(QColor(0xd0, 0x6a, 0x20), QStringLiteral("B"));
    constexpr int columns = 5, moments = 2;
    QImage sheet(columns * (moments * 165 + 10), 12 * 110, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    int count = 0;
    for (const auto &range : ranges) {
        for (int effect = range.first; effect <= range.second; ++effect, ++count) {
            const QPoint corner(count % columns * (moments * 165 + 10), count / columns * 110);
            for (int i = 0; i < moments; ++i) {
                const QRect area(corner + QPoint(i * 165, 14), from.size());
                paintTransition(&painter, { from, to, area, effect, i ? 0.7 : 0.3, 1 });
            }
            painter.setPen(Qt::black);
            painter.drawText(corner + QPoint(0, 11), QString::number(effect));
        }
    }
    painter.end();
    return sheet.save(QString::fromLocal8Bit(argv[1])) ? 0 : 1;
}
