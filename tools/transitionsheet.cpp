// Draws moments of transitions between two sample slides, by default of all that people are offered: transitionsheet OUT.png [NUMBER...]
#include "vyn/animation/timing/transition_choices.h"
#include "vyn/shell/startup/parts.h"
#include "vyn/show/player/transition_painter.h"

#include <QGuiApplication>
#include <QPainter>

#include <cstdio>
#include <cstdlib>
#include <iterator>

// Paints a grid that shows each wanted effect at three moments, with its number above. main()
// takes the numbers from the arguments or, if there are none, from the choice lists, then sizes
// the sheet by their count, fills it and saves it under the first argument. The two slides are
// plain colours with a letter, so that it shows which one a pixel comes from.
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
        std::fprintf(stderr, "transitionsheet OUT.png [NUMBER...]\n");
        return 1;
    }
    // Has to precede the application object, which picks its platform while it is constructed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    registerParts();
    std::vector<int> effects;
    for (int i = 2; i < argc; ++i)
        effects.push_back(std::atoi(argv[i]));
    // The condition is evaluated once, before the loop adds anything, so the loop runs through all
    // kinds even though effects fills up meanwhile.
    for (const TransitionChoice *kind : effects.empty() ? transitionKinds() : std::vector<const TransitionChoice *>()) {
        for (const TransitionChoice *choice : transitionsLike(kind->effect))
            effects.push_back(choice->effect);
    }
    const QImage from = sample(QColor(0x2a, 0x5c, 0x9a), QStringLiteral("A"));
    const QImage to = sample(QColor(0xd0, 0x6a, 0x20), QStringLiteral("B"));
    constexpr int columns = 3, width = 165, height = 110;
    constexpr double moments[] = { 0.2, 0.5, 0.8 };
    constexpr int cell = int(std::size(moments)) * width + 15;
    // Rows are rounded up: 7 effects give (7 + 2) / 3 = 3 rows, 330 pixels high.
    QImage sheet(columns * cell, (int(effects.size()) + columns - 1) / columns * height, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    for (int i = 0; i < int(effects.size()); ++i) {
        // Effect 4 lands in column 1, row 1, at x 510 and y 110 + 14; the 14 pixels hold its
        // number.
        QPoint corner(i % columns * cell, i / columns * height + 14);
        painter.setPen(Qt::black);
        painter.drawText(corner - QPoint(0, 3), QString::number(effects[size_t(i)]));
        for (const double moment : moments) {
            paintTransition(&painter, { from, to, { corner, from.size() }, effects[size_t(i)], moment, 1 });
            corner.rx() += width;
        }
    }
    // The painter must let go of the sheet before it is saved.
    painter.end();
    return sheet.save(QString::fromLocal8Bit(argv[1])) ? 0 : 1;
}
