// Draws what the equation galleries offer, or the lines given: mathsheet OUT.png [LINE...]
#include "core/maths/math_linear.h"
#include "core/maths/math_symbols.h"

#include <QGuiApplication>
#include <QImage>
#include <QPainter>

#include <cstdio>

// Lays equations out on a grid of cells and saves the grid as one image. The lines come from the
// arguments after the output path or, if there are none, from both template collections; each is
// built up, laid out and painted below its name. The result is 1 when the path is missing or the
// image can't be saved.
int main(int argc, char **argv)
{
    // Must come before the application object, because Qt chooses its platform plugin while that
    // is constructed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() < 2) {
        std::fprintf(stderr, "mathsheet OUT.png [LINE...]\n");
        return 1;
    }
    QVector<omath::Template> all;
    for (const QString &line : arguments.mid(2))
        all.append({ {}, line });
    if (all.isEmpty()) {
        for (const auto *groups : { &omath::equationTemplates(), &omath::structureTemplates() }) {
            for (const omath::TemplateGroup &group : *groups)
                all += group.templates;
        }
    }
    // With 45 lines there are 6 columns of 260 and (45 + 5) / 6 = 8 rows.
    const int columns = all.size() > 20 ? 6 : 2, cellWidth = 1560 / columns, cellHeight = 110;
    QImage image(1560, (all.size() + columns - 1) / columns * cellHeight, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = 0; i < all.size(); ++i) {
        const QPoint at(i % columns * cellWidth + 12, i / columns * cellHeight);
        const auto format = zav::KPropertyBagRef(getDefaultTextPropTable());
        const auto layout = omath::layOut(omath::buildUp(all[i].line, format), 28, Qt::black, true);
        painter.setPen(Qt::gray);
        painter.drawText(at + QPoint(0, 12), all[i].name);
        layout->paint(&painter, at + QPointF(0, 60), 0, {});
    }
    painter.end();
    return image.save(arguments[1]) ? 0 : 1;
}
