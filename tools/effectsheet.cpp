// Paints moments of all effects of one kind as a show does: effectsheet OUT.png entrance|exit|emphasis|path [NUMBER] [DECK]
// With a deck the first object of its first slide moves: a text, a picture, a chart.
#include "core/drawing/fill.h"
#include "core/drawing/shape.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/startup/parts.h"
#include "vyn/show/player/slide_scene.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QApplication>
#include <QPainter>

#include <cstdio>
#include <cstring>

// Paints a sheet with three moments of each preset effect of one kind, through the same scenes
// that a show uses. `main` reads the arguments, takes the first object of a deck or the box made
// here, and collects the matching presets from the catalogue. Each preset then gets a timing and a
// scene of its own, painted at 0.15, 0.5 and 0.85 of its length. `makeBox` empties the slide
// first, so the box is alone on it.
static drawing::AbstractShape *makeBox(ISlide *slide)
{
    while (slide->getShapeTree()->childCount())
        slide->getShapeTree()->removeChild(slide->getShapeTree()->childAt(0));
    drawing::AbstractShape *shape = slide->getShapeTree()->createIndividualShape(drawing::ShapeRect);
    shape->setOffset({ 3000000, 2000000 });
    shape->setExtents({ 6000000, 2500000 });
    shape->setFill(drawing::Fill(drawing::Color::fromRgb(0x3366CC)));
    shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Some words", 10, nullptr, 0);
    return shape;
}

int main(int argc, char **argv)
{
    static constexpr const char *kinds[] = { "entrance", "exit", "emphasis", "path" };
    int kind = 0;
    // The kinds count from 1 in the order of the array, as `kind` is compared with the catalogue
    // below; 0 means that none was given.
    for (int i = 0; i < 4; ++i)
        kind = argc > 2 && !std::strcmp(argv[2], kinds[i]) ? i + 1 : kind;
    if (!kind) {
        std::fprintf(stderr, "effectsheet OUT.png entrance|exit|emphasis|path [NUMBER] [DECK]\n");
        return 1;
    }
    const char *last = argc > 3 ? argv[argc - 1] : "";
    const bool hasDeck = std::strstr(last, ".pptx");
    // The deck is the last argument, so NUMBER is there only if one more precedes it. "OUT.png
    // exit deck.pptx" gives -1, all presets; "OUT.png exit 10 deck.pptx" gives 10.
    const int only = argc > (hasDeck ? 4 : 3) ? std::atoi(argv[3]) : -1;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    registerParts();
    TestProgram program;
    KVPresentation *presentation = hasDeck ? program.open(QString::fromLocal8Bit(last)) : program.addPresentation();
    if (!presentation)
        return 1;
    presentation->ensureFirstSlide();
    ISlide *slide = presentation->coreDocument()->slides()->item(0);
    KTransToolGuard step(&presentation->undo(), u"shape");
    drawing::AbstractShape *shape = hasDeck ? slide->getShapeTree()->childAt(0) : makeBox(slide);
    step.done = 1;

    // All presets are drawn small in four columns, 150 by 84 for each moment; a single one is
    // drawn 480 by 270.
    const int columns = only < 0 ? 4 : 1, width = only < 0 ? 150 : 480, height = width * 9 / 16, top = 14;
    constexpr double moments[] = { 0.15, 0.5, 0.85 };
    const int cell = 3 * (width + 3) + 12;
    std::vector<const EffectCatalogueEntry *> presets;
    for (const EffectCatalogueEntry &preset : effectCatalogue()) {
        if (preset.kind == kind && !preset.isRandom && (only < 0 || preset.number == only))
            presets.push_back(&preset);
    }
    // Rows are rounded up: ten presets in four columns need three, each 84 + 14 + 4 = 102 high.
    QImage sheet(columns * cell, (int(presets.size()) + columns - 1) / columns * (height + top + 4), QImage::Format_RGB32);
    sheet.fill(Qt::gray);
    QPainter painter(&sheet);
    SlideImgGenerator generator(slide->getPresentation()->documentLayer(), SlideView);
    for (int i = 0; i < int(presets.size()); ++i) {
        KEzuOperation timing(slide);
        addPreset(&timing, shape, *presets[size_t(i)]);
        const SlideScene scene(&generator, slide, { width, height }, 1, SlideTimeLine(slide, timing));
        // Below the strip for the label. The sixth preset, `i` = 5, stands in the second column
        // and row, at 471, 116.
        QPoint corner(i % columns * cell, i / columns * (height + top + 4) + top);
        painter.setPen(Qt::black);
        painter.drawText(corner - QPoint(0, 3), QString::number(presets[size_t(i)]->number) + QLatin1Char(' ') + presets[size_t(i)]->name);
        for (const double moment : moments) {
            const double length = scene.timeLine().duration(0, 0);
            // A length above a million counts as 1000, so that the moments fall at 150, 500 and
            // 850.
            scene.paint(&painter, corner, { { 0, 0, moment * (length > 1e6 ? 1000 : length) } });
            corner.rx() += width + 3;
        }
    }
    painter.end();
    return sheet.save(QString::fromLocal8Bit(argv[1])) ? 0 : 1;
}
