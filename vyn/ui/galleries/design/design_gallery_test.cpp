/*
 * Checks what people see when they try, choose and undo designs, colours, fonts, layouts and
 * backgrounds. The tests work on the presentation `second` of the window fixture, mostly on its
 * first slide and first master. A KTransToolGuard makes the changes in its scope one undo step if
 * `done` is set, and takes them back otherwise, which many tests use to clean up. A
 * KTransPreviewEx runs its handler as a trial that endPreview(false) takes back. Where a ground
 * changes directly, SlideGrounds is made before the change and keepWordsSeen() called after it;
 * colours are then resolved through the scheme of the page and compared by contrast.
 */
#include "core/app/gallery/preview.h"
#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_scene.h"
#include "core/chart/chart_text_frame.h"
#include "core/chart/markup_node.h"
#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/lent_color.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_store.h"
#include "core/layer/command.h"
#include "core/runtime/dirs.h"
#include "core/smartart/data_model.h"
#include "core/layer/command_ids.h"
#include "core/store/trans_guard.h"
#include "core/text/marked_words.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "vyn/api/framework/api_call_record.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/design_copy.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/designs/theme_sets.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/diagrams.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/design/theme_commands.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/layout_commands.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/design/theme.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/ui/galleries/design/background_styles.h"
#include "vyn/ui/galleries/design/design_gallery.h"
#include "vyn/ui/galleries/design/layout_gallery.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QFileInfo>
#include <QPainter>
#include <QTemporaryDir>
#include <QThread>
#include <QTimer>

#include <set>

using zbase::tv_stdptr;

// Adds nothing to the fixture but a suite name for these tests.
struct PreviewTest : WindowTest { };

TEST_F(PreviewTest, workOfOthersDuringAPreviewStays)
{
    KPresentation *document = second->coreDocument();
    const auto count = [=] {
        int slides = 0;
        document->slides()->getCount(&slides);
        return slides;
    };
    const auto add = [=] {
        tv_stdptr<ISlide> slide;
        insertSlide(document, 0, slide.put());
    };
    const int before = count(), steps = second->undo().GetUndoCount();
    KTransPreviewEx preview(nullptr);
    // The handler does the trial: here it inserts a slide, as a gallery would apply an entry.
    QObject::connect(&preview, &KTransPreview::doPreview, [&] {
        EXPECT_TRUE(KTransPreview::isApplying());
        add();
    });
    preview.beginPreviewEx("Try", {});
    // beginPreviewEx() has run the handler already, so the tried slide counts.
    EXPECT_EQ(before + 1, count());
    {
        HRESULT result = S_OK;
        // Stands for a call from a script. Making it takes the trial back, so the script finds the
        // presentation as it really is, and its own slide is inserted outside the trial.
        const KApiCallRecord script(second, { "Slides", "Add" }, result);
        EXPECT_EQ(before, count()) << "what was only tried has gone";
        add();
    }
    // Nothing is left to take back: the one slide more is the script's, and it is one undo step.
    preview.endPreview(false);
    EXPECT_EQ(before + 1, count());
    EXPECT_EQ(steps + 1, second->undo().GetUndoCount());

    // The second trial brings the count to two more than at first. Undo has to end the trial and
    // then take the script's slide back, which leads to the first count; ending the trial alone
    // would leave one more.
    preview.beginPreviewEx("Try", {});
    second->undo().Undo(0, 1);
    EXPECT_EQ(before, count()) << "undo takes the last real step back";
}

TEST_F(PreviewTest, designsComeFromFilesInOneStep)
{
    const auto designs = KVDesignTemplatePool::instance().available();
    // The loop below takes the first ten, so there must be as many.
    ASSERT_LE(10u, designs.size());
    KPresentation *document = second->coreDocument();
    const auto countMasters = [=] {
        int masters = 0;
        document->designs()->getCount(&masters);
        return masters;
    };
    const int masters = countMasters();
    VynIndividualShape *title = GetPlaceholderShape(document->slides()->item(0), PlaceholderCenterTitle);
    ASSERT_TRUE(title);
    title->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Title", 5, nullptr, 0);
    // Gives the title a place of its own. Without it the title would follow the layout and move
    // with each design.
    title->setOffset({ 1000, 2000 });
    title->setExtents({ 3000000, 400000 });
    for (size_t i = 0; i < 10; ++i) {
        ASSERT_TRUE(designs[i]->design()) << designs[i]->path().toStdString();
        const int steps = second->undo().GetUndoCount();
        {
            KTransToolGuard step(&second->undo(), u"design");
            // The place in the pool's list goes into the upper bits, the category into the lower
            // ones; the same number goes with the menu of a gallery entry.
            EXPECT_EQ(S_OK, chooseDesign(getOrLoadGalleryDesign(document, int(i) << 16 | KVDesignTemplatePool::Available)));
            step.done = 1;
        }
        // The name of a design in the pool's files is the name of the file without its ending.
        const QString name = QFileInfo(designs[i]->path()).completeBaseName();
        EXPECT_EQ(name, designName(masterOf(document->slides()->item(0))));
        EXPECT_EQ(QPointF(1000, 2000), title->offset()) << "what somebody placed stays there";
        // The presentation has a copy by now, so the template can be released before the undo.
        designs[i]->release();
        EXPECT_EQ(steps + 1, second->undo().GetUndoCount());
        second->undo().Undo(0, 1);
        // Undo also removes the master that came with the design, else each try would leave one
        // behind.
        EXPECT_EQ(masters, countMasters());
    }
    // A place beyond the end of the list gives null.
    EXPECT_FALSE(getOrLoadGalleryDesign(document, 9999 << 16 | KVDesignTemplatePool::Available));
}

TEST_F(PreviewTest, aDesignIsAsIfNoneHadBeenTriedBefore)
{
    KPresentation *document = second->coreDocument();
    ISlide *slide = document->slides()->item(0);
    auto *text = dynamic_cast<KTextStreamBase *>(GetPlaceholderShape(slide, PlaceholderCenterTitle)->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Title", 5, nullptr, 0);
    // A fixed light grey, set by hand. It can be read on some designs and not on others, so
    // choosing a design may have to change it.
    setInk(text, { 0, 5 }, drawing::Color::fromRgb(0xB0B0B0), TxMerge); // a point that was told already
    // Resolved through the slide's own scheme, so the result is what people see, whether the text
    // holds a fixed or a theme colour.
    const auto ink = [&] {
        tv_stdptr<KTextFontBase> font;
        EXPECT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
        return drawing::FillFetcher(slide->getShapeTree()->colorScheme(), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor();
    };
    // Goes through the templates by name and applies the match in a step of its own. The name that
    // it returns is read from the slide, so a template that wasn't found or not applied shows in
    // the comparison. The const_cast is needed because design() may load the file.
    const auto choose = [&](const char *name) {
        for (const KVDesignTemplate *each : KVDesignTemplatePool::instance().available()) {
            if (each->name() != QLatin1String(name))
                continue;
            KTransToolGuard step(&second->undo(), u"design");
            EXPECT_EQ(S_OK, chooseDesign(const_cast<KVDesignTemplate *>(each)->design()));
            step.done = 1;
        }
        return designName(masterOf(slide)).toStdString();
    };
    const QString first = designName(masterOf(slide));
    ASSERT_EQ("Meadow", choose("Meadow"));
    // The colour to compare with: the design chosen directly from the first state, which is then
    // undone.
    const QColor seen = ink();
    second->undo().Undo(0, 1);
    // Reaches the same design by way of two others. The ink must be worked out from what people
    // chose, not from what the design before made of it, or the colours would drift with each try.
    for (const char *name : { "Midnight", "Graphite", "Meadow" })
        ASSERT_EQ(name, choose(name));
    EXPECT_EQ(seen, ink());
    // Each undo leads one design back; the third leads to the one before all of them.
    for (const char *name : { "Graphite", "Midnight" }) {
        second->undo().Undo(0, 1);
        EXPECT_EQ(name, designName(masterOf(slide)).toStdString());
    }
    second->undo().Undo(0, 1);
    EXPECT_EQ(first, designName(masterOf(slide)));
    // Redoing all three steps has to bring back the adapted ink, too, not only the master.
    second->undo().Redo(0, 3);
    EXPECT_EQ("Meadow", designName(masterOf(slide)).toStdString());
    EXPECT_EQ(seen, ink());
}

TEST_F(PreviewTest, theDesignBeforeTheLastOneCanBeChosenAgain)
{
    tv_stdptr<vynoldapi::DocumentWindow> made; // after the commands
    ASSERT_EQ(S_OK, second->createWindow(made.put()));
    made->Activate();
    KPresentation *document = second->coreDocument();
    const auto designs = KVDesignTemplatePool::instance().available();
    // Sends the command as the menu of an entry does, through the usual route for commands, which
    // needs the active window made above.
    const auto apply = [&](int index) {
        CommandValue sent(index << 16 | KVDesignTemplatePool::Available);
        return runCommand(CommandCall::here(CmdDesignApplyAll, &sent));
    };
    const auto shown = [&] { return designName(masterOf(document->slides()->item(0))); };
    ASSERT_EQ(S_OK, apply(1));
    {
        // An edit between the two choices, so that the earlier design isn't just the last undo
        // step.
        KTransToolGuard step(&second->undo(), u"edit");
        document->slides()->item(0)->setHidden(true);
        step.done = 1;
    }
    // The design at 1 was used, replaced by the one at 2, and is chosen again: both changes must
    // happen and be seen on the slide.
    for (const int index : { 2, 1 }) {
        EXPECT_EQ(S_OK, apply(index));
        EXPECT_EQ(designs[size_t(index)]->name(), shown());
    }
    const int steps = second->undo().GetUndoCount();
    // Choosing what is there already answers S_FALSE and leaves no empty step in the undo list.
    EXPECT_EQ(S_FALSE, apply(1)) << "as by a double-click";
    EXPECT_EQ(steps, second->undo().GetUndoCount());
}

TEST_F(PreviewTest, onlyWhatIsSeenTriesADesign)
{
    constexpr int Many = 60;
    KPresentation *document = second->coreDocument();
    for (int i = 0; i < Many; ++i)
        ASSERT_EQ(S_OK, insertSlide(document, 0, tv_stdptr<ISlide>().put()));
    // `before` is taken once, when the lambda is made, and stays the first master. The count is
    // that of the slides that have another one now.
    const auto changed = [&, before = masterOf(document->slides()->item(0))] {
        const std::vector<ISlide *> all = slidesOf(document);
        return size_t(std::count_if(all.begin(), all.end(), [=](ISlide *slide) { return masterOf(slide) != before; }));
    };
    // No shift is needed for the first template, whose place is 0.
    IMaster *design = getOrLoadGalleryDesign(document, KVDesignTemplatePool::Available);
    KTransPreviewEx preview(nullptr);
    QObject::connect(&preview, &KTransPreview::doPreview, [&] { EXPECT_EQ(S_OK, chooseDesign(design)); });
    preview.beginPreviewEx("Try", {});
    // A trial has to change something that can be seen, but fewer than 30 of the more than 60
    // slides. Changing all would make people wait at each entry that they point at.
    EXPECT_LT(0u, changed());
    EXPECT_GT(Many / 2, int(changed()));
    preview.endPreview(false);
    EXPECT_EQ(0u, changed());
    KTransToolGuard step(&second->undo(), u"design");
    // Outside a trial every slide gets the design. `done` isn't set, so the end of the test takes
    // it back.
    EXPECT_EQ(S_OK, chooseDesign(design));
    EXPECT_EQ(slidesOf(document).size(), changed());
}

TEST_F(PreviewTest, longStepsAreOneAndCanBeStopped)
{
    // Twelve slides of 80 milliseconds take about a second, long enough for the box with the
    // button to appear.
    constexpr int Many = 12, Slow = 80; // slides, milliseconds
    KPresentation *document = second->coreDocument();
    const size_t before = slidesOf(document).size();
    // First the work runs to its end, then somebody stops it.
    for (const bool isStopped : { false, true }) {
        const int steps = second->undo().GetUndoCount();
        QTimer hand;
        // Plays the person at the button: the timer looks each millisecond for an open box. It can
        // do so only because the long step lets events through while it works.
        QObject::connect(&hand, &QTimer::timeout, [&] {
            auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            if (box && isStopped)
                box->reject();
        });
        hand.start(1);
        {
            KTransToolGuard outer(&second->undo(), u"Work");
            // Lies within the outer step, as when a command that takes long is part of another
            // one. Both have to be marked as done, and both must be taken back when the work is
            // stopped.
            LongStep step(second, "Design Template");
            int made = 0;
            // take() asks before each slide whether there is leave to go on, and rest() gives the
            // window its turn after each. Once stopped, take() says no and fewer than twelve are
            // made.
            for (; made < Many && Budget::take(1); ++made, Budget::rest()) {
                insertSlide(document, 0, tv_stdptr<ISlide>().put());
                QThread::msleep(Slow);
            }
            EXPECT_EQ(isStopped, made < Many);
            EXPECT_EQ(isStopped, step.isStopped());
            step.done = made == Many;
            outer.done = made == Many;
        }
        // The bool counts as a number: one step more after finished work, none after stopped work.
        EXPECT_EQ(steps + !isStopped, second->undo().GetUndoCount());
        EXPECT_EQ(before + (isStopped ? 0 : Many), slidesOf(document).size());
        // Only finished work has left a step to undo; after it both runs are back at the first
        // number of slides.
        if (!isStopped)
            second->undo().Undo(0, 1);
        EXPECT_EQ(before, slidesOf(document).size());
    }
}

TEST_F(PreviewTest, aTemplateComesOnceThoughPeopleDrewOnTheMaster)
{
    KPresentation *document = second->coreDocument();
    tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, document->designs()->masterItem(0)->getShapeTree(), shapes.put());
    // A shape on the master makes it differ from any template, so it can't be told by its looks
    // alone.
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 50, 50, nullptr));
    IMaster *brick = getOrLoadGalleryDesign(document, KVDesignTemplatePool::Available);
    // The first choice changes the design, the second finds it in use and does nothing. A second
    // copy would show as another S_OK.
    for (const HRESULT expected : { S_OK, S_FALSE })
        EXPECT_EQ(expected, chooseDesign(brick));
    // Position 1 is empty, so one master is left: the one that people drew on has gone with its
    // last slide.
    EXPECT_FALSE(document->designs()->masterItem(1)) << "nobody uses the old one any more";
}

TEST_F(PreviewTest, aDesignThatIsGoneIsNeitherPaintedNorChosen)
{
    KPresentation *document = second->coreDocument();
    {
        KTransToolGuard step(&second->undo(), u"design");
        ASSERT_EQ(S_OK, chooseDesign(getOrLoadGalleryDesign(document, KVDesignTemplatePool::Available)));
        step.done = 1;
    }
    // In this list the last master comes first, so entry 0 is the design that was just chosen.
    KxVynDesignModel offered(nullptr, KxVynDesignModel::UsedAndBlank);
    offered.fetchItems();
    ASSERT_TRUE(offered.usedAt(0));
    // The undo removes that master while the list keeps its entry and its pointer. The list isn't
    // fetched again, as with one that stays open.
    second->undo().Undo(0, 1);
    EXPECT_FALSE(offered.usedAt(0)) << "the last comes first";
    QImage canvas(200, 200, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&canvas);
    // No picture was made while the master existed. Drawing must notice that it is gone instead of
    // making one from the old pointer.
    offered.element(0)->drawItem(&painter, canvas.rect(), {});
}

TEST_F(PreviewTest, savedDesignsAreOfferedWithTheirSize)
{
    KPresentation *document = second->coreDocument();
    KVDesignTemplatePool &pool = KVDesignTemplatePool::instance();
    // A width that differs from the usual one, so that reading it back shows that the file really
    // holds it.
    document->pageSetup()->setSlideWidth(9000);
    const QString path = zrt::dirs::templates() + QStringLiteral("/Mine.potx");
    QDir().mkpath(zrt::dirs::templates());
    IMaster *master = document->designs()->masterItem(0);
    ASSERT_EQ(S_OK, saveDesign(master, path));
    const auto offered = pool.available();
    // Compares files, not strings, since the pool may write the same path in another way.
    const auto mine = std::find_if(offered.begin(), offered.end(), [&](KVDesignTemplate *one) { return QFileInfo(one->path()) == QFileInfo(path); });
    ASSERT_NE(offered.end(), mine);
    IMaster *saved = (*mine)->design();
    ASSERT_TRUE(saved);
    EXPECT_EQ(designName(master), designName(saved));
    EXPECT_EQ(master->followLayoutCount(), saved->followLayoutCount());
    // The saved file holds this one master and no second.
    EXPECT_FALSE(saved->getPresentation()->designs()->masterItem(1));
    float width = 0;
    saved->getPresentation()->pageSetup()->getSlideWidth(&width);
    EXPECT_EQ(9000, width);
    (*mine)->release();
    // Later tests read the same folder and would find the file among the available designs.
    QFile::remove(path);
}

TEST_F(PreviewTest, coloursAndFontsAreKeptAndChosen)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    ISlide *slide = document->slides()->item(0);
    // Asks the page's own theme agent, so colours of a single slide are seen apart from those of
    // its master.
    const auto accent = [](ISlideBase *page) { return page->getThemeAgent()->colorInterpreter().toRgb(drawing::Color(drawing::Color::Accent1)).rgb(); };
    const auto headings = [](ISlideBase *page) { return page->getThemeAgent()->fontScheme()->majorFont().latinFont().typeface; };
    const QRgb before = accent(master);
    const QString oldHeadings = headings(master);

    ThemeSet mine = colorsOf(master);
    // A copy, because the set shares its scheme by pointer and changing it in place would change
    // what the pointer's other holders see.
    auto colors = std::make_shared<drawing::ThemeColorScheme>(*mine.colors);
    colors->setColor(drawing::Color::Accent1, drawing::Color::fromRgb(0x123456));
    mine.colors = colors;
    // A slash in the name checks that the name isn't used as a path just as it is.
    mine.name = QStringLiteral("Test/Set");
    ASSERT_EQ(S_OK, keepSet(mine));
    // Kept sets are listed before the others, so the one just written is at the front.
    const ThemeSet read = colorSets().front();
    EXPECT_FALSE(read.file.isEmpty());
    EXPECT_TRUE(*read.colors == *colors);
    // The set in memory is enough from here on; the file would turn up in other tests.
    QFile::remove(read.file);

    const auto change = [&](const ThemeSet &set, ISlideBase *page) {
        KTransToolGuard step(&second->undo(), u"colours");
        EXPECT_EQ(S_OK, set.applyTo(page));
        step.done = 1;
    };
    // First the slide alone, then the master. The colour is compared as 0xFF123456 because rgb()
    // puts full opacity in front.
    change(read, slide);
    EXPECT_EQ(0xFF123456, accent(slide));
    EXPECT_EQ(before, accent(master)) << "a slide has colours of its own";
    EXPECT_TRUE(read.isIn(slide));
    change(read, master);
    EXPECT_EQ(0xFF123456, accent(master));
    // Takes back both steps: the one on the master and the one on the slide.
    second->undo().Undo(0, 2);
    EXPECT_EQ(before, accent(slide));
    EXPECT_EQ(before, accent(master));

    // Each set goes to the master, and the headings are read from the slide, so this also shows
    // that slides follow. The undo brings back the first fonts before the next set.
    for (const ThemeSet &set : fontSets()) {
        change(set, master);
        EXPECT_EQ(set.fonts->majorFont().latinFont().typeface, headings(slide));
        EXPECT_TRUE(set.isIn(slide));
        second->undo().Undo(0, 1);
        EXPECT_EQ(oldHeadings, headings(slide));
    }
}

TEST_F(PreviewTest, diagramsFitTheirWordsAgainInOtherFonts)
{
    ISlide *slide = second->coreDocument()->slides()->item(0);
    const ThemeSet shown = fontsOf(slide);
    // Changes the Latin letters of the body font in a copy of the shown fonts; headings and other
    // scripts stay as they are, so a change in size comes from this family alone.
    const auto with = [&](const char *family) {
        ThemeSet set = shown;
        auto fonts = std::make_shared<drawing::ThemeFontScheme>(*shown.fonts);
        drawing::FontCollection minor = fonts->minorFont();
        drawing::FontCollection::Font latin = minor.latinFont();
        latin.typeface = QLatin1String(family);
        minor.setLatinFont(latin);
        fonts->setMinorFont(minor);
        set.fonts = fonts;
        return set;
    };
    const auto change = [&](const char *family) {
        KTransToolGuard step(&second->undo(), u"fonts");
        EXPECT_EQ(S_OK, with(family).applyTo(slide));
        step.done = 1;
    };
    drawing::GroupShape *diagram = nullptr;
    {
        // Two long words, which need a smaller size when the letters get wider.
        drawing::smartart::DataModel words;
        words.setOutline({ { 0, QStringLiteral("Administration"), {} }, { 0, QStringLiteral("Communications"), {} } });
        KTransToolGuard step(&second->undo(), u"diagram");
        diagram = makeDiagram(slide->getShapeTree(), {}, nullptr, &words);
        step.done = 1;
    }
    ASSERT_TRUE(diagram);
    // Reads the size from the text of the first child of the diagram. It is what the diagram
    // worked out for its words, not what somebody set.
    const auto size = [&] {
        tv_stdptr<KTextFontBase> font;
        static_cast<KTextStreamBase *>(diagram->childAt(0)->textFrame()->textstream())->GetCurTextFont(0, font.put(), nullptr);
        return int(font->GetPropA(Chp::FontSize, nullptr));
    };
    // Narrow letters first, then wide ones of equal width: the words need more room and have to
    // get smaller. Undo brings the larger size back together with the font.
    change("Liberation Sans Narrow");
    const auto narrow = size();
    change("DejaVu Sans Mono");
    EXPECT_LT(size(), narrow);
    second->undo().Undo(0, 1);
    EXPECT_EQ(size(), narrow);

    // Thirty slides go in front of the diagram, and the first of them is selected, so the diagram
    // is far from what can be seen.
    constexpr int Far = 30;
    for (int i = 0; i < Far; ++i)
        ASSERT_EQ(S_OK, insertSlide(second->coreDocument(), 0, tv_stdptr<ISlide>().put()));
    selection::info()->SelectSlide(second->coreDocument()->slides()->item(0), 0);
    KTransPreviewEx preview(nullptr);
    QObject::connect(&preview, &KTransPreview::doPreview, [&] { EXPECT_EQ(S_OK, chooseThemeSet(with("DejaVu Sans Mono"))); });
    // The trial leaves the diagram as it is: fitting the words of all slides at each entry would
    // be slow.
    preview.beginPreviewEx("Try", {});
    EXPECT_EQ(size(), narrow) << "nobody sees it while people only try";
    preview.endPreview(false);
    KTransToolGuard step(&second->undo(), u"fonts");
    // The real step has to reach the diagram, though nobody sees it now either.
    EXPECT_EQ(S_OK, chooseThemeSet(with("DejaVu Sans Mono")));
    EXPECT_LT(size(), narrow);
}

TEST_F(PreviewTest, reusedSlidesBringTheirDesignOnce)
{
    KPresentation *document = second->coreDocument();
    OpenFreePresentationFileHelper source;
    IMaster *design = nullptr;
    // A design that the presentation doesn't have, read into a document of its own without a
    // window.
    ASSERT_EQ(S_OK, readDesigns(source, nullptr, KVDesignTemplatePool::instance().available()[7]->path(), &design));
    // Changes to the source happen outside any undo step and need this scope around them.
    source.document()->beginUpdateScope();
    std::vector<ISlide *> slides;
    for (int i = 0; i < 3; ++i) {
        tv_stdptr<ISlide> slide;
        ASSERT_EQ(S_OK, insertSlide(source.document(), 0, slide.put()));
        slides.push_back(slide.get());
    }
    // Thirty lines, more than a placeholder holds, to see what happens to text that is too long
    // for its new place.
    const QString lines = QStringLiteral("Line\r").repeated(30);
    slidePlaceholders(slides[0]).back()->textFrame()->ensureTextStream()->InsertText(0, 0, wstr(lines), lines.size(), nullptr, 0);
    source.document()->endUpdateScope();

    // Once without the design of the source and twice with it: the second time, the master brought
    // by the first must be found again.
    for (const bool withDesign : { false, true, true }) {
        KTransToolGuard step(&second->undo(), u"insert");
        EXPECT_EQ(S_OK, insertSlides(slides, document, 1, withDesign));
        step.done = 1;
        // The three slides go in after the first one, so they are items 1 to 3, and item 2 is the
        // second of them.
        EXPECT_EQ(withDesign, designName(masterOf(document->slides()->item(2))) == designName(design));
        EXPECT_TRUE(withDesign || slidePlaceholders(document->slides()->item(1)).back()->textFrame()->testFontScale()) << "runs off the slide";
    }
    int masters = 0, count = 0;
    document->designs()->getCount(&masters);
    document->slides()->getCount(&count);
    // The presentation's own master and the one that came along.
    EXPECT_EQ(2, masters);
    // One slide at the beginning and three times three inserted ones.
    EXPECT_EQ(10, count);

    // The name of a design is often that of its colours, too.
    tv_stdptr<ITheme> theme;
    design->getTheme(theme.put());
    source.document()->beginUpdateScope();
    // Gives the design the name of its colour scheme. It must still be known as the one that came
    // before, so the number of masters stays 2.
    EXPECT_EQ(S_OK, design->setName(theme->baseStyles()->colorScheme()->name()));
    source.document()->endUpdateScope();
    KTransToolGuard step(&second->undo(), u"insert");
    EXPECT_EQ(S_OK, insertSlides(slides, document, 1, true));
    document->designs()->getCount(&masters);
    EXPECT_EQ(2, masters);
}

TEST_F(PreviewTest, newPresentationsBeginAsTheirTemplate)
{
    const KVDesignTemplate *chosen = KVDesignTemplatePool::instance().available().front();
    // The template's path is read, and a new presentation becomes the active one.
    ASSERT_EQ(S_OK, newFromFile(chosen->path()));
    KVPresentation *made = program->application->activePresentation();
    ASSERT_NE(second, made);
    // Without a file of its own, so saving asks for a place and doesn't write over the template.
    EXPECT_FALSE(made->hasFile());
    EXPECT_EQ(chosen->name(), designName(made->coreDocument()->designs()->masterItem(0)));
    // A new presentation has a first slide, even if people only chose a design.
    EXPECT_TRUE(made->coreDocument()->slides()->item(0));
}

TEST_F(PreviewTest, layoutsAreChosenByTheirNumber)
{
    // Calls the handler with the number in the value, as the gallery's command would.
    const auto run = [](uint32_t id, int number) {
        CommandValue value { number };
        return commandInfo(id)->handler->Exec(nullptr, id, 0, &value, nullptr);
    };
    KPresentation *document = second->coreDocument();
    const ISlideBase *layout = document->designs()->masterItem(0)->followLayout(3);
    // Numbers are taken from the layout itself, as callers can't know them by position.
    const int number = numberOfLayout(layout), steps = second->undo().GetUndoCount();
    EXPECT_EQ(S_OK, run(CmdApplySelectSlides, number));
    EXPECT_EQ(layout, commonLayout());
    // The layout is there already, so nothing happens and no step is left.
    EXPECT_EQ(S_FALSE, run(CmdApplySelectSlides, number));
    EXPECT_EQ(steps + 1, second->undo().GetUndoCount()) << "nothing changed the second time";
    // Reapplying works with the layout in use: it puts things back in their places even though the
    // layout stays.
    EXPECT_EQ(S_OK, run(CmdReapplyLayout, number));
    // No layout has the number -1, and that must be an error instead of a silent nothing.
    EXPECT_TRUE(FAILED(run(CmdApplySelectSlides, -1)));

    // The new slide comes after the selected first one, with the layout whose number was sent.
    EXPECT_EQ(S_OK, run(CmdInsertNewSlide, numberOfLayout(document->designs()->masterItem(0)->followLayout(1))));
    EXPECT_EQ(document->designs()->masterItem(0)->followLayout(1), document->slides()->item(1)->getFollowedSlide());
}

TEST_F(PreviewTest, themesSuggestFurtherColours)
{
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    tv_stdptr<ITheme> theme, richer;
    ASSERT_EQ(S_OK, master->getTheme(theme.put()));
    // A copy, so that the theme which the master has now isn't changed outside the step.
    ASSERT_EQ(S_OK, theme->Clone(richer.put()));
    QByteArray colors;
    // All twelve colours of a scheme: the first dark one is blue, the others are light grey, so
    // the one that serves as background can be told at once.
    for (const char *name : { "dk1", "lt1", "dk2", "lt2", "accent1", "accent2", "accent3", "accent4", "accent5", "accent6", "hlink", "folHlink" })
        colors += QByteArray("<a:") + name + "><a:srgbClr val=\"" + (name == QByteArray("dk1") ? "0000FF" : "EEEEEE") + "\"/></a:" + name + '>';
    // For white letters on a dark page.
    zav::RawParts &kept = static_cast<KTheme *>(richer.get())->rawParts;
    // A theme may have such a list already; two of them would leave open which one counts.
    kept.remove("theme", "extraClrSchemeLst");
    // The map swaps the roles: the background takes the first dark colour and the text the first
    // light one.
    kept.append({ "theme", "extraClrSchemeLst", {},
        zbase::byteSource("<a:extraClrSchemeLst xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:extraClrScheme><a:clrScheme name=\"Night\">" + colors
            + "</a:clrScheme><a:clrMap bg1=\"dk1\" tx1=\"lt1\" bg2=\"dk2\" tx2=\"lt2\" accent1=\"accent1\" accent2=\"accent2\"/></a:extraClrScheme></a:extraClrSchemeLst>") });
    KTransToolGuard step(&second->undo(), u"theme");
    ASSERT_EQ(S_OK, master->setTheme(richer.get()));
    // Without a slide only the general sets are listed. With one, the theme's own suggestion comes
    // last.
    const size_t usual = colorSets().size();
    const std::vector<ThemeSet> sets = colorSets(second->coreDocument()->slides()->item(0));
    ASSERT_EQ(usual + 1, sets.size());
    EXPECT_EQ(QStringLiteral("Night"), sets.back().name);
    EXPECT_EQ(S_OK, sets.back().applyTo(master));
    // Blue as background shows that the map was applied with the colours. With the usual map the
    // background would be 0xEEEEEE.
    EXPECT_EQ(0xFF0000FF, master->getThemeAgent()->colorInterpreter().toRgb(drawing::Color(drawing::Color::Background1)).rgb());
    EXPECT_TRUE(sets.back().isIn(master));
    step.done = 1;
}

TEST_F(PreviewTest, linksCanBeReadInAllColoursOnAllBackgrounds)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    // Resolved for the master, so the answer follows each change of mode below.
    const auto shown = [&](Color::SchemeColor color) { return Color(color).toRgb(master->getThemeAgent()->colorInterpreter()); };
    KTransToolGuard step(&second->undo(), u"colours");
    // A layout that is dark by itself while its master is light; both have to accept the same set.
    ISlideBase *const dark = master->followLayout(0);
    for (const ThemeSet &set : colorSets()) {
        // Each set begins from the same state, whatever the last round left.
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        KxVynBackGroundStylesGalleryCommand::setMode(dark, 3);
        ASSERT_EQ(S_OK, set.applyTo(master));
        EXPECT_TRUE(set.isIn(dark)) << set.name.toStdString() << ": else its slides get colours of their own, which the next design doesn't change";
        // Links on light ground, to compare with after the way through all modes.
        const QColor first = shown(Color::Hyperlink);
        for (const int mode : { 0, 1, 2, 3, 0 }) {
            KxVynBackGroundStylesGalleryCommand::setMode(master, mode);
            EXPECT_TRUE(set.isIn(master)) << set.name.toStdString() << mode;
            // The odd modes use the second background colour and the even ones the first, so
            // contrast is measured against the one that is shown.
            for (const auto link : { Color::Hyperlink, Color::FollowedHyperlink })
                EXPECT_LE(drawing::ReadableContrast, drawing::contrast(shown(link), shown(mode % 2 ? Color::Background2 : Color::Background1))) << set.name.toStdString() << mode;
        }
        // The last mode is 0 again: links mustn't keep what they got for a dark page.
        EXPECT_EQ(first, shown(Color::Hyperlink)) << set.name.toStdString();
    }
    step.done = 1;
}

TEST_F(PreviewTest, wordsOnBoxesStayLegibleOnDarkBackgrounds)
{
    using drawing::Color;
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    ISlide *slide = document->slides()->item(0);
    // box is the fill of the shape, ink the colour of its words and ground what lies right behind
    // them: the box, the page or a highlight. isCovered marks words that are as dark as their
    // highlight on purpose and must stay hidden. A valid `kept` names the exact colour that must
    // come out.
    const struct {
        drawing::Fill box;
        Color ink, ground;
        bool isHighlight = false, isCovered = false;
        QColor kept = {};
    } cases[] = {
        { drawing::Fill(Color::fromQColor(Qt::red)), Color(Color::Background1), Color::fromQColor(Qt::red), false, false, Qt::white },
        { drawing::Fill(Color::fromQColor(Qt::yellow)), Color(Color::Text1), Color::fromQColor(Qt::yellow) },
        { drawing::Fill(Color(Color::Background1)), Color(Color::Text1), Color(Color::Background1) },
        { drawing::Fill(drawing::FillNone), Color::fromQColor(Qt::black), Color(Color::Background1) },
        { drawing::Fill(), Color::fromQColor(Qt::white), Color(Color::Text1) }, // filled by its style
        { drawing::Fill(drawing::FillNone), Color(Color::Text1), Color::fromQColor(Qt::yellow), true },
        { drawing::Fill(drawing::FillNone), Color(Color::Text1), Color::fromQColor(Qt::black), true, true }, // an answer that nobody may read yet
    };
    const ThemeSet day = colorsOf(master);
    // Light and dark change places in a copy of the colours, which makes the page dark without a
    // change of mode.
    auto colors = std::make_shared<drawing::ThemeColorScheme>(*day.colors);
    for (const auto &[dark, light] : { std::pair(Color::Dark1, Color::Light1), std::pair(Color::Dark2, Color::Light2) }) {
        colors->setColor(dark, day.colors->getColor(light));
        colors->setColor(light, day.colors->getColor(dark));
    }
    ThemeSet night;
    night.colors = colors;
    // Three ways to a dark page: a mode on a master with a background, a mode on one without, and
    // other theme colours.
    for (const auto &[isMode, hasBackground] : { std::pair(true, true), { true, false }, { false, true } }) {
        KTransToolGuard step(&second->undo(), u"dark"); // all is taken back
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        if (!hasBackground) // as in designs from other programs
            master->removeBackground();
        tv_stdptr<vynoldapi::Shapes> shapes;
        createShapes(second, slide->getShapeTree(), shapes.put());
        std::vector<KTextStreamBase *> texts;
        for (const auto &c : cases) {
            // The boxes stand 100 points apart and are 50 wide, so none of them lies behind
            // another's words.
            ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 100 * float(texts.size()), 0, 50, 50, nullptr));
            auto *shape = static_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1));
            // Without a fill of its own the box takes one from the theme by its style, in the
            // colour of the ground. The words must be judged by that fill, too.
            if (c.box.isNull())
                shape->setStyle({ {}, drawing::StyleMatrixReference(1, c.ground), {}, drawing::FontReference() });
            else
                shape->setFill(c.box);
            texts.push_back(dynamic_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream()));
            ASSERT_TRUE(texts.back());
            texts.back()->InsertText(0, 0, u"Stop", 4, nullptr, 0);
            // Text properties hold fills as counted objects. adoptPtr keeps the reference that
            // NewInstance gives until the property bag has been used.
            const auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(c.ink)));
            zav::KPropertyBagRef color(getDefaultTextPropTable());
            color.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
            const auto highlight = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(c.ground)));
            if (c.isHighlight)
                color.set(Chp::Highlight, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(highlight.get())));
            texts.back()->SetTextProp({ 0, 4 }, color.get(), TxMerge, 0, 0, nullptr);
        }
        if (isMode)
            KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
        else
            EXPECT_EQ(S_OK, chooseThemeSet(night));
        // Every case is checked after one change for all of them.
        for (size_t i = 0; i < texts.size(); ++i) {
            tv_stdptr<KTextFontBase> font;
            TxBeanGCPRange run;
            ASSERT_EQ(S_OK, texts[i]->GetCurTextFont(texts[i]->LocateSpanGCP(0), font.put(), &run));
            const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr));
            const drawing::SchemeColorInterpreter colors = slide->getShapeTree()->colorScheme();
            const QColor letters = drawing::FillFetcher(colors, ink).fillColor(), behind = colors.toRgb(cases[i].ground);
            // Covered words stay covered and no others become so.
            EXPECT_EQ(cases[i].isCovered, drawing::isCovered(letters, behind)) << i;
            // Three rules, one for each case: the named colour if there is one, nothing more for
            // covered words, and enough contrast for the rest.
            EXPECT_TRUE(cases[i].kept.isValid() ? letters == cases[i].kept : cases[i].isCovered || drawing::contrast(letters, behind) >= drawing::ReadableContrast) << i;
        }
    }
}

TEST_F(PreviewTest, everyLevelCanBeReadOnDarkBackgroundsAndIsAsBeforeOnLightOnes)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"dark"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    const Color designed = Color::fromQColor(QColor(0x0043BD));
    // The second level of the body text in the master's styles, as levels count from 0. The
    // slide's paragraph is put on the same level below.
    zav::KStyle *level = static_cast<KTextInShapeStyles *>(master->getMasterDataLink())->ensureSheet(TextTypeBody)->ensureLevel(1, false);
    const auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(designed)));
    level->setProperty(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(second->coreDocument(), 1, vyLayoutObject, slide.put()));
    auto *text = dynamic_cast<KTextStreamBase *>(GetPlaceholderShape(slide.get(), PlaceholderObject)->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Points", 6, nullptr, 0);
    tv_stdptr<KTextParaBase> para;
    TxBeanGCPRange all;
    text->GetCurTextPara(0, para.put(), &all);
    // Moves the paragraph to the level with the designed colour; at level 0 it would never use it.
    para->SetOutline(1);
    text->SetTextPara(&all, 1, para.get(), TxMerge, 0, 0);
    // From dark to another dark, back and to light: each change has to start from the designed
    // colour and not from the last one adapted.
    for (const int mode : { 2, 3, 2, 0 }) {
        KxVynBackGroundStylesGalleryCommand::setMode(master, mode);
        tv_stdptr<KTextFontBase> font;
        int isInherited = 0;
        ASSERT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
        const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, &isInherited));
        const drawing::SchemeColorInterpreter colors = slide->getShapeTree()->colorScheme();
        // The adaption belongs into the master's styles. A colour set on the text itself would
        // help this slide, but not those made later.
        EXPECT_TRUE(isInherited) << mode << ": new slides look the same";
        EXPECT_LE(3, drawing::contrast(ink.color().toRgb(colors), Color(mode == 3 ? Color::Background2 : Color::Background1).toRgb(colors))) << mode;
        // The designed blue comes back exactly on light ground and is replaced on each dark one.
        EXPECT_EQ(mode == 0, ink.color() == designed) << mode;
    }
}

TEST_F(PreviewTest, wordsInColouredCellsStayLegibleOnDarkBackgrounds)
{
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    ISlide *slide = second->coreDocument()->slides()->item(0);
    KTransToolGuard step(&second->undo(), u"dark"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, slide->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddTable(1, 1, 100, 100, 400, 100, nullptr));
    auto *table = dynamic_cast<objtable::TableGraphic *>(slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1)->getGraphicData());
    ASSERT_TRUE(table);
    const QColor ground(0xCC, 0xCC, 0xCC);
    // With this style the table brings no fills of its own, so the fill of the cell decides what
    // lies behind the words.
    table->setStyle("{2D5ABB26-0587-4C30-8999-92F81FD0307C}"); // without colours
    // A light cell that stays light when the page gets dark.
    table->cellAt(0, 0)->setFill(drawing::Fill(drawing::Color::fromQColor(ground)));
    auto *text = dynamic_cast<KTextStreamBase *>(table->cellAt(0, 0)->textFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Total", 5, nullptr, 0);
    // The usual text colour gets light now and would vanish on the light grey cell.
    KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
    tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(0), font.put(), nullptr));
    const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr));
    EXPECT_LE(drawing::ReadableContrast, drawing::contrast(drawing::FillFetcher(slide->getShapeTree()->colorScheme(), ink).fillColor(), ground));
}

TEST_F(PreviewTest, colouredLinesKeepTheirHueOnALightBackground)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    const KTransToolGuard step(&second->undo(), u"light"); // all is taken back
    // Starts on a dark page, where yellow can be seen well.
    KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
    VynShapeTree *tree = document->slides()->item(0)->getShapeTree();
    drawing::AbstractShape *line = tree->_createIndividualShape(1, -1);
    line->setOffset({ 1000000, 1000000 });
    line->setExtents({ 2000000, 1000000 });
    // Without a fill the outline is all that can be seen of the shape.
    line->setFill(drawing::Fill::No);
    line->mutableOutline().setFill(drawing::Fill(drawing::Color::fromQColor(Qt::yellow)));
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    const QColor now = line->outline().fill().color().toRgb(tree->colorScheme());
    // Yellow hardly differs from white, so the line has to get darker, but it should still be a
    // yellow: the hue stays 60.
    EXPECT_EQ(QColor(Qt::yellow).hslHue(), now.hslHue());
    EXPECT_GT(drawing::contrast(now, Qt::white), 2.5);
}

TEST_F(PreviewTest, linesThatLookAlikeStayAlikeHoweverTheyWereDrawn)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    VynShapeTree *tree = second->coreDocument()->slides()->item(0)->getShapeTree();
    const KTransToolGuard step(&second->undo(), u"lines"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
    // Three ways to draw what looks like a white line: a line, a line that also has a fill which
    // nobody sees, and a very flat box with a fill and no outline.
    const struct {
        drawing::PresetShapeType form;
        QColor fill, line;
    } cases[] = { { drawing::ShapeLine, QColor(), Qt::white }, { drawing::ShapeLine, Qt::darkCyan, Qt::white }, { drawing::ShapeRect, Qt::white, QColor() } };
    std::vector<drawing::AbstractShape *> lines;
    // The second time an empty frame lies around each one. It covers nothing and mustn't be taken
    // for the ground.
    for (const bool isCrossed : { false, true }) {
        for (const auto &c : cases) {
            drawing::AbstractShape *shape = tree->_createIndividualShape(1, -1);
            shape->setGeometry2D(drawing::Geometry2D(c.form));
            // The number of shapes so far gives the height, so they stand 50 points apart and
            // don't meet.
            shape->setOffset(QPointF(100, 100 + 50 * double(lines.size())) * EmuPerPoint);
            // A line is flat, the box is 2 points high.
            shape->setExtents(QSizeF(300, c.form == drawing::ShapeLine ? 0 : 2) * EmuPerPoint);
            shape->setFill(c.fill.isValid() ? drawing::Fill(Color::fromQColor(c.fill)) : drawing::Fill::No);
            shape->mutableOutline().setFill(c.line.isValid() ? drawing::Fill(Color::fromQColor(c.line)) : drawing::Fill::No);
            lines.push_back(shape);
            if (isCrossed) {
                drawing::AbstractShape *frame = tree->_createIndividualShape(1, -1);
                // The frame begins 10 points above and is 20 high, so the line runs through its
                // middle.
                frame->setOffset(shape->offset() - QPointF(0, 10) * EmuPerPoint);
                frame->setExtents(QSizeF(300, 20) * EmuPerPoint);
                frame->setFill(drawing::Fill::No);
            }
        }
    }
    // To a light page and back to a dark one.
    for (const int mode : { 0, 2 }) {
        KxVynBackGroundStylesGalleryCommand::setMode(master, mode);
        for (size_t i = 0; i < lines.size(); ++i) {
            // Six shapes come from three cases, hence the remainder. The colour is read where the
            // form shows it: from the outline or from the fill.
            const drawing::Fill seen = cases[i % 3].line.isValid() ? lines[i]->outline().fill() : lines[i]->fill();
            const QColor color = seen.color().toRgb(tree->colorScheme());
            // Clearly darker than white on the light page, and exactly white again on the dark
            // one.
            EXPECT_TRUE(mode ? color == Qt::white : drawing::contrast(color, Qt::white) > 3) << i << ' ' << color.name().toStdString();
        }
    }
}

TEST_F(PreviewTest, plainTextOfADarkBlueDesignIsWhiteOnDarkGround)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    ISlide *slide = second->coreDocument()->slides()->item(0);
    const KTransToolGuard step(&second->undo(), u"blue"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    ThemeSet set = colorsOf(master);
    auto colors = std::make_shared<drawing::ThemeColorScheme>(*set.colors);
    // The text colour of this theme is a very dark blue instead of black.
    colors->setColor(Color::Dark1, Color::fromQColor(0x001A45));
    set.colors = colors;
    ASSERT_EQ(S_OK, chooseThemeSet(set));
    drawing::AbstractShape *box = slide->getShapeTree()->_createIndividualShape(1, -1);
    box->setExtents(QSizeF(300, 50) * EmuPerPoint);
    box->setFill(drawing::Fill::No);
    auto *text = dynamic_cast<KTextStreamBase *>(box->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Family name", 11, nullptr, 0);
    // Remembers how the slide looked, so it has to be made before the background changes.
    const SlideGrounds grounds(std::vector<ISlide *> { slide });
    // An even darker blue, on which the text can't be read.
    slide->getBackground(1)->setFill(drawing::Fill(Color::fromQColor(0x000F33)));
    grounds.keepWordsSeen();
    tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
    // Plain text becomes white, not a lighter blue: the theme's dark blue stands for black, and
    // its hue isn't one that somebody wanted to see.
    EXPECT_EQ(QColor(Qt::white), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr)).color().toRgb(slide->getShapeTree()->colorScheme()));
}

TEST_F(PreviewTest, equalShapesStayEqualInTheNewColours)
{
    using drawing::Color;
    ISlide *slide = second->coreDocument()->slides()->item(0);
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    VynShapeTree *tree = slide->getShapeTree();
    const KTransToolGuard step(&second->undo(), u"hearts"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    // Changes one theme colour in a copy of the scheme and applies it as people would, so that all
    // that follows such a choice happens, too.
    const auto setAccent = [&](const QColor &accent) {
        ThemeSet set = colorsOf(master);
        auto colors = std::make_shared<drawing::ThemeColorScheme>(*set.colors);
        colors->setColor(Color::Accent1, Color::fromQColor(accent));
        set.colors = colors;
        EXPECT_EQ(S_OK, chooseThemeSet(set));
    };
    setAccent(0x1080C0);
    constexpr int Count = 12;
    std::vector<drawing::AbstractShape *> hearts, labels, lines;
    for (int i = 0; i < Count; ++i) {
        // Twelve columns, 55 points apart: hearts, lines and labels stand in three rows. Lines
        // show the accent by their outline, the others by their fill.
        const auto add = [&](drawing::PresetShapeType form, double top) {
            drawing::AbstractShape *shape = tree->_createIndividualShape(1, -1);
            shape->setGeometry2D(drawing::Geometry2D(form));
            shape->setOffset(QPointF(20 + 55 * i, top) * EmuPerPoint);
            shape->setExtents(QSizeF(30, 30) * EmuPerPoint);
            shape->setFill(form == drawing::ShapeLine ? drawing::Fill::No : drawing::Fill(Color(Color::Accent1)));
            shape->mutableOutline().setFill(form == drawing::ShapeLine ? drawing::Fill(Color(Color::Accent1)) : drawing::Fill::No);
            return shape;
        };
        hearts.push_back(add(drawing::ShapeHeart, 100));
        lines.push_back(add(drawing::ShapeLine, 200));
        labels.push_back(add(drawing::ShapeRect, 300));
        // One label has no words. It must still look like the others, though there is nothing on
        // it to keep legible.
        if (i != 1)
            dynamic_cast<KTextStreamBase *>(labels.back()->makeTextFrame()->ensureTextStream())->InsertText(0, 0, u"A", 1, nullptr, 0);
    }
    {
        const SlideGrounds grounds(std::vector<ISlide *> { slide });
        drawing::Fill shades(drawing::FillGradient);
        // Dark on the left, light from 0.3 on, with a short way between: the first shapes of each
        // row lie on the dark part, the others on the light one.
        shades.setStops({ { Color::fromQColor(0x107090), 0 }, { Color::fromQColor(0x107090), 0.2 }, { Color::fromQColor(0xF0F0F0), 0.3 }, { Color::fromQColor(0xF0F0F0), 1 } });
        slide->getBackground(1)->setFill(shades);
        grounds.keepWordsSeen();
    }
    // The accent as it was, then two others: shapes that were adapted for the ground have to go on
    // following the theme.
    for (const QColor &accent : { QColor(0x1080C0), QColor(0x800080), QColor(0xC03010) }) {
        setAccent(accent);
        const drawing::SchemeColorInterpreter colors = tree->colorScheme();
        for (const auto *alike : { &hearts, &labels, &lines }) {
            const auto colorOf = [&](const drawing::AbstractShape *shape) { return (alike == &lines ? shape->outline().fill() : shape->fill()).color().toRgb(colors); };
            // Compared with the first of their row. If each were adapted to the bit of ground
            // below it, a row of equal shapes would become a mix.
            for (const drawing::AbstractShape *shape : *alike)
                EXPECT_EQ(colorOf(alike->front()).name(), colorOf(shape).name());
            // The hue may differ by 3 degrees, since making a colour lighter or darker rounds it.
            EXPECT_NEAR(accent.hslHue(), colorOf(alike->front()).hslHue(), 3);
            // The first heart and the first line must stand out from the dark part. For labels it
            // isn't asked: their fill is the ground of their words.
            EXPECT_TRUE(alike == &labels || drawing::contrast(colorOf(alike->front()), QColor(0x107090)) > 1.5);
        }
    }
}

TEST_F(PreviewTest, linesAreSeenOnTheirLightCardAndBesideIt)
{
    using drawing::Color;
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    ISlide *slide = document->slides()->item(0);
    VynShapeTree *tree = slide->getShapeTree();
    // Each edit is a whole step that is kept. No SlideGrounds is made in this test, so what moves
    // and changes must be noticed by the steps themselves.
    const auto change = [this](const std::function<void()> &edit) {
        KTransToolGuard step(&second->undo(), u"Edit");
        edit();
        step.done = 1;
    };
    // An empty fill makes a line, anything else a box; one helper so draws both the card and what
    // lies on it.
    const auto add = [tree](const QRectF &place, const Color &fill, const Color &line) {
        drawing::AbstractShape *shape = tree->_createIndividualShape(1, -1);
        shape->setGeometry2D(drawing::Geometry2D(fill.isEmpty() ? drawing::ShapeLine : drawing::ShapeRect));
        shape->setOffset(place.topLeft() * EmuPerPoint);
        shape->setExtents(place.size() * EmuPerPoint);
        shape->setFill(fill.isEmpty() ? drawing::Fill::No : drawing::Fill(fill));
        shape->mutableOutline().setFill(line.isEmpty() ? drawing::Fill::No : drawing::Fill(line));
        return shape;
    };
    const QColor card(0xE0F0FF);
    drawing::AbstractShape *arm = nullptr, *leg = nullptr, *chosen = nullptr;
    change([&] {
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        // The card reaches from 100 to 300 in both directions. The first line lies wholly on it;
        // the second runs from 250 to 330, so 50 of its 80 points are on the card; the third is
        // flat and black by choice.
        add({ 100, 100, 200, 200 }, Color::fromQColor(card), {});
        arm = add({ 150, 150, 60, 60 }, {}, Color(Color::Text1));
        leg = add({ 250, 200, 80, 40 }, {}, Color(Color::Text1));
        chosen = add({ 150, 250, 60, 0 }, {}, Color::fromQColor(Qt::black));
    });
    // The page gets dark while the card stays light, so the text colour of the theme is right
    // beside the card and wrong on it.
    change([&] { KxVynBackGroundStylesGalleryCommand::setMode(master, 2); });
    const auto inkOf = [tree](const drawing::AbstractShape *line) { return line->outline().fill().color().toRgb(tree->colorScheme()); };
    const auto isOnCard = [&](const drawing::AbstractShape *line) { return drawing::contrast(inkOf(line), card) > 3; };
    EXPECT_TRUE(isOnCard(arm));
    // A line has one colour, so the larger part of it decides.
    EXPECT_TRUE(isOnCard(leg)) << "most of it";
    // Twice, because the second round starts from colours that were already adapted once.
    for (int i = 0; i < 2; ++i) {
        for (drawing::AbstractShape *line : { arm, chosen }) {
            const QPointF place = line->offset();
            change([&] { line->setOffset(QPointF(400, 150) * EmuPerPoint); });
            // The line in the theme's colour must be seen on the dark page as well. The one that
            // somebody made black stays black, even where it can't be seen.
            EXPECT_EQ(line == arm, isSeenOn(slide, inkOf(line))) << "beside it";
            change([&] { line->setOffset(place); });
            EXPECT_TRUE(isOnCard(line)) << "on it again";
        }
        // Moving to and fro leaves no trace in a chosen colour.
        EXPECT_EQ(QColor(Qt::black), inkOf(chosen));
    }
}

TEST_F(PreviewTest, wordsAcrossLightAndDarkBandsCanBeRead)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    ISlide *slide = second->coreDocument()->slides()->item(0);
    KTransToolGuard step(&second->undo(), u"bands"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, slide->getShapeTree(), shapes.put());
    // The middle of the slide in points, where the dark band ends and the light one begins.
    const float middle = float(slideSize(second->coreDocument()).width() / TwipsPerPoint / 2);
    // The boxes are 120 points wide: the first lies on the dark side, the second on the light one,
    // and the third reaches 60 points to either side of the edge. No single ground can be named
    // for it.
    const struct {
        float left;
        QColor ground;
        bool glows;
    } cases[] = { { 20, Qt::black, false }, { middle + 20, Qt::white, false }, { middle - 60, QColor(), true } };
    std::vector<KTextStreamBase *> texts;
    for (const auto &c : cases) {
        tv_stdptr<vynoldapi::Shape> box;
        ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), c.left, 100, 120, 30, box.put()));
        auto *shape = static_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1));
        texts.push_back(dynamic_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream()));
        texts.back()->InsertText(0, 0, u"Light and dark", 14, nullptr, 0);
    }
    const SlideGrounds grounds(second->coreDocument());
    drawing::Fill bands(drawing::FillGradient);
    // Two stops at 0.5 make a sharp edge instead of a gradual change.
    bands.setStops({ { Color::fromQColor(Qt::black), 0 }, { Color::fromQColor(Qt::black), 0.5 }, { Color::fromQColor(Qt::white), 0.5 }, { Color::fromQColor(Qt::white), 1 } });
    // The background of the master changes, not that of the slide, so what slides inherit counts,
    // too.
    master->getBackground(1)->setFill(bands);
    grounds.keepWordsSeen();
    for (size_t i = 0; i < texts.size(); ++i) {
        tv_stdptr<KTextFontBase> font;
        ASSERT_EQ(S_OK, texts[i]->GetCurTextFont(texts[i]->LocateSpanGCP(0), font.put(), nullptr));
        const QColor ink = drawing::FillFetcher(slide->getShapeTree()->colorScheme(), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor();
        const drawing::GlowEffect *glow = font->GetTextEffects().getGlow();
        // A glow is for words that lie across both bands; where one colour can be read, there must
        // be none.
        EXPECT_EQ(cases[i].glows, glow != nullptr) << i;
        // With a glow the letters stand on its colour, otherwise on the band.
        EXPECT_LE(drawing::ReadableContrast, drawing::contrast(ink, glow ? glow->color.toRgb(drawing::SchemeColorInterpreter()) : cases[i].ground)) << i;
    }
}

TEST_F(PreviewTest, wordsAboveABandNeedNoGlow)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    ISlide *slide = second->coreDocument()->slides()->item(0);
    KTransToolGuard step(&second->undo(), u"band"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> box;
    createShapes(second, slide->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 20, 100, 500, 130, box.put()));
    drawing::AbstractShape *shape = slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1);
    auto *text = dynamic_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Future", 6, nullptr, 0);
    zav::KPropertyBagRef large(getDefaultTextPropTable());
    // Letters of 100 points, so the empty strip below them is large enough to put an edge into.
    large.set(Chp::FontSize, 100 * TwipsPerPoint);
    text->SetTextProp({ 0, 6 }, large.get(), TxMerge, 0, 0, nullptr);
    // Brings the layout of the text up to date first, else the measured place could be that of the
    // small letters.
    drawing::AbstractTextframeVisual *visual = upToDateText(shape);
    const QRectF line = visual->calcTransFromCurrent2Root().mapRect(visual->calcTextRegion(nullptr, true, 0));
    constexpr double EndOfLetters = 0.82; // none of them goes below the others
    // The dark band begins at 82 of 100 parts of the line's height, given as a share of the
    // slide's. A line from 1000 that is 2000 high would set the edge at 2640.
    const double band = (line.top() + EndOfLetters * line.height()) / slideSize(second->coreDocument()).height();
    const SlideGrounds grounds(second->coreDocument());
    drawing::Fill bands(drawing::FillGradient);
    // The gradient runs from top to bottom.
    bands.setLinearAngle(drawing::PositiveFixedAngle::fromDegree(90));
    bands.setStops({ { Color::fromQColor(Qt::white), 0 }, { Color::fromQColor(Qt::white), band }, { Color::fromQColor(Qt::black), band }, { Color::fromQColor(Qt::black), 1 } });
    master->getBackground(1)->setFill(bands);
    grounds.keepWordsSeen();
    tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
    // The box and the line reach into the dark band, but no letter does. Measured by the line, the
    // words would get a glow that they don't need.
    EXPECT_FALSE(font->GetTextEffects().hasGlow());
}

TEST_F(PreviewTest, wordsOnAPhotoFollowWhatIsSeenOfIt)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("halves.png"));
    QImage halves(80, 40, QImage::Format_RGB32);
    halves.fill(Qt::black);
    // The painter ends with this statement, so the picture is finished before it is saved.
    QPainter(&halves).fillRect(40, 0, 40, 40, Qt::white);
    ASSERT_TRUE(halves.save(path));
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    VynShapeTree *tree = second->coreDocument()->slides()->item(0)->getShapeTree();
    const struct {
        const char *what;
        // The first crop hides the left half and leaves white. The second leaves black, which the
        // light of 0.9 turns almost white. So both are light where the words stand, though the
        // file is half black.
        drawing::RelativeRectangle crop;
        double light;
    } cases[] = { { "the white half", { 0.5, 0, 0, 0 }, 0 }, { "the black half, washed out", { 0, 0, 0.5, 0 }, 0.9 } };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        const KTransToolGuard step(&second->undo(), u"photo"); // all is taken back
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        tv_stdptr<vynoldapi::Shapes> shapes;
        createShapes(second, tree, shapes.put());
        ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(path).get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), 0, 0, 700, 500, nullptr));
        drawing::AbstractShape *photo = tree->childAt(tree->childCount() - 1);
        drawing::Fill shown = photo->picture();
        shown.setSourceRectangle(c.crop);
        // The effect belongs to the fill, not to the file: only what is drawn in the end tells
        // that this half is light.
        drawing::setLight(shown.mutableBlip().mutableEffects(), drawing::LuminanceEffect(c.light, 0));
        photo->setPicture(shown);
        // Lies wholly on the photo, which is 700 by 500 points, so the background of the page has
        // no part in it.
        ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 100, 100, 200, 30, nullptr));
        auto *text = dynamic_cast<KTextStreamBase *>(static_cast<VynIndividualShape *>(tree->childAt(tree->childCount() - 1))->makeTextFrame()->ensureTextStream());
        text->InsertText(0, 0, u"Crown", 5, nullptr, 0);
        // A dark page makes the usual text light. On these photos it has to stay dark.
        KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
        tv_stdptr<KTextFontBase> font;
        ASSERT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
        const QColor ink = drawing::FillFetcher(tree->colorScheme(), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor();
        EXPECT_LE(drawing::ReadableContrast, drawing::contrast(ink, Qt::white));
    }
}

TEST_F(PreviewTest, whatWordsGetForAPhotoGoesWithIt)
{
    using drawing::Color;
    ISlide *slide = second->coreDocument()->slides()->item(0);
    auto *body = dynamic_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(1));
    auto *text = dynamic_cast<KTextStreamBase *>(body->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Refrain", 7, nullptr, 0);
    // isOwn tells whether the text carries anything of its own, a colour or a glow, beyond what
    // the design gives it.
    const auto ink = [&](bool *isOwn) {
        tv_stdptr<KTextFontBase> font;
        int isInherited = 0;
        EXPECT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
        const drawing::Fill fill = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, &isInherited));
        *isOwn = !isInherited || font->GetTextEffects().hasGlow();
        return drawing::FillFetcher(slide->getShapeTree()->colorScheme(), fill).fillColor();
    };
    drawing::Fill bands(drawing::FillGradient);
    bands.setStops({ { Color::fromQColor(Qt::black), 0 }, { Color::fromQColor(Qt::black), 0.5 }, { Color::fromQColor(Qt::white), 0.5 }, { Color::fromQColor(Qt::white), 1 } });
    // ofDesign is the colour that the layout gives, photo the ground on which it can't be read.
    // staysColoured says whether the adapted colour must still have a hue.
    const struct { const char *what; QColor ofDesign; drawing::Fill photo; bool staysColoured; } cases[] = {
        { "orange", QColor(0xE07820), drawing::Fill(Color::fromQColor(QColor(0x506030))), true },
        { "grey", QColor(0x606060), drawing::Fill(Color::fromQColor(QColor(0x203010))), false },
        { "across bands", QColor(0x404040), bands, false },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        // The placeholder that the slide's one follows. The colour is set there, so the slide's
        // text inherits it.
        auto *designed = dynamic_cast<KTextStreamBase *>(body->follow()->makeTextFrame()->ensureTextStream());
        const TxBeanGCPRange all { 0, designed->GetLength() };
        tv_stdptr<IKTextFont> level;
        ASSERT_EQ(S_OK, designed->GetTextFonts(&all, 0, level.put()));
        level->SetTextFill(drawing::Fill(Color::fromQColor(c.ofDesign)));
        bool isOwn = false;
        // The start: the colour of the design, and nothing of the text's own.
        ASSERT_EQ(c.ofDesign, ink(&isOwn));
        ASSERT_FALSE(isOwn);
        // First a ground on which the colour fails, then black, then none at all. The words are
        // adapted, perhaps adapted again, and have to be free in the end.
        for (const drawing::Fill &photo : { c.photo, drawing::Fill(Color::fromQColor(Qt::black)), drawing::Fill() }) {
            const SlideGrounds grounds(std::vector<ISlide *> { slide });
            // Both arms need the same type, so the comma gives S_OK after the fill was set.
            // Without a photo the slide shows its design's background again.
            photo.isNull() ? slide->removeBackground() : (slide->getBackground(1)->setFill(photo), S_OK);
            grounds.keepWordsSeen();
            const QColor seen = ink(&isOwn);
            // The design's own colour is right without a photo, and for orange on black, too.
            // There the text must give up what it got for the first photo.
            const bool isDesigned = photo.isNull() || (c.staysColoured && !(photo == c.photo)); // orange can be read on black
            EXPECT_EQ(!isDesigned, isOwn);
            EXPECT_TRUE(!isDesigned || seen == c.ofDesign);
            // Orange words get another orange, grey ones remain grey.
            EXPECT_EQ(c.staysColoured, !drawing::isGrey(seen));
        }
    }
}

TEST_F(PreviewTest, chosenColoursComeBackWithTheGroundThatTheyWereChosenFor)
{
    ISlide *slide = second->coreDocument()->slides()->item(0);
    VynShapeTree *tree = slide->getShapeTree();
    const KTransToolGuard step(&second->undo(), u"chosen"); // all is taken back
    // A dark brown and a very dark blue: good on white, lost on black and dark blue.
    const QColor words(0x602010), line(0x081838);
    tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, tree, shapes.put());
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 100, 100, 200, 30, nullptr));
    auto *text = dynamic_cast<KTextStreamBase *>(static_cast<VynIndividualShape *>(tree->childAt(tree->childCount() - 1))->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Crown", 5, nullptr, 0);
    setInk(text, { 0, 5 }, drawing::Color::fromQColor(words), TxMerge);
    ASSERT_EQ(S_OK, shapes->AddLine(20, 20, 200, 200, nullptr));
    drawing::AbstractShape *drawn = tree->childAt(tree->childCount() - 1);
    const drawing::Fill chosen(drawing::Color::fromQColor(line));
    drawn->mutableOutline().setFill(chosen);
    ASSERT_EQ(S_OK, shapes->AddTable(1, 1, 300, 100, 200, 40, nullptr));
    objtable::CellModel *cell = static_cast<objtable::TableGraphic *>(tree->childAt(tree->childCount() - 1)->getGraphicData())->slot(0, 0);
    // An empty cell lets the slide show through, so its border is judged by the slide's
    // background.
    cell->setFill(drawing::Fill(drawing::Fill::No));
    drawing::Outline border;
    border.setFill(chosen);
    cell->setLine(objtable::TopLine, border);
    // On white each colour must be exactly the chosen one. On other grounds it is enough that
    // text, line and border stand out by 2.5.
    const auto isSeenOn = [&](const QColor &ground) {
        tv_stdptr<KTextFontBase> font;
        EXPECT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
        const drawing::SchemeColorInterpreter colors = tree->colorScheme();
        const QColor ink = drawing::FillFetcher(colors, font->GetTextFill()).fillColor();
        bool isSeen = ground == Qt::white ? ink == words : drawing::contrast(ink, ground) >= 2.5;
        for (const drawing::Outline &each : { drawn->outline(), cell->line(objtable::TopLine) }) {
            const QColor shown = drawing::FillFetcher(colors, each.fill()).fillColor();
            isSeen = isSeen && (ground == Qt::white ? shown == line : drawing::contrast(shown, ground) >= 2.5);
        }
        return isSeen;
    };
    ASSERT_TRUE(isSeenOn(Qt::white));
    // The second dark ground follows the first without white between them. The chosen colours have
    // to be kept through both changes, or white would bring back only an adapted one.
    for (const QColor ground : { Qt::black, Qt::darkBlue, Qt::white }) {
        const SlideGrounds grounds(std::vector<ISlide *> { slide });
        slide->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(ground)));
        grounds.keepWordsSeen();
        EXPECT_TRUE(isSeenOn(ground)) << ground.name().toStdString();
    }
}

TEST_F(PreviewTest, drawingsOfOneColourAreAsPeopleMadeThemWhereThatIsSeen)
{
    VynShapeTree *tree = second->coreDocument()->slides()->item(0)->getShapeTree();
    const KTransToolGuard step(&second->undo(), u"drawings"); // all is taken back
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("mouse.png"));
    QImage mouse(40, 40, QImage::Format_ARGB32);
    // Only the square in the middle can be seen; around it the ground shows through, so the
    // drawing needs contrast like a letter.
    mouse.fill(Qt::transparent);
    QPainter(&mouse).fillRect(10, 10, 20, 20, QColor(0x666666));
    ASSERT_TRUE(mouse.save(path));
    tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, tree, shapes.put());
    std::vector<std::pair<drawing::AbstractShape *, drawing::Effects>> drawings;
    // One drawing as it is in the file, and one that somebody gave two colours of their own.
    for (const bool isRecoloured : { false, true }) {
        ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(path).get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), isRecoloured ? 300 : 100, 100, 100, 100, nullptr));
        drawing::AbstractShape *drawn = tree->childAt(tree->childCount() - 1);
        drawing::Fill picture = drawn->picture();
        if (isRecoloured) {
            auto *colors = new drawing::DuotoneEffect;
            colors->dark = drawing::Color::fromQColor(QColor(0x200040));
            colors->light = drawing::Color::fromQColor(QColor(0xA080C0));
            picture.mutableBlip().mutableEffects().append(colors);
            drawn->setPicture(picture);
        }
        // The effects as people left them, to compare with after the last ground.
        drawings.emplace_back(drawn, picture.blip().effects());
    }
    // Two dark grounds, on which the grey drawing is hard to see, then white.
    for (const QColor &ground : { QColor(0x505860), QColor(0x304030), QColor(Qt::white) }) {
        const SlideGrounds grounds(std::vector<ISlide *> { second->coreDocument()->slides()->item(0) });
        second->coreDocument()->slides()->item(0)->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(ground)));
        grounds.keepWordsSeen();
        for (const auto &[drawn, own] : drawings) {
            const drawing::Effects effects = drawn->picture().blip().effects();
            // Applies the effects to the picture here, so the test looks at the colour that
            // results and not at how it is reached.
            const QImage shown = drawing::recolored(mouse, effects, drawn->colorScheme());
            // The point 20, 20 lies within the square, which begins at 10 and is 20 wide.
            EXPECT_LE(3, drawing::contrast(shown.pixelColor(20, 20), ground)) << ground.name().toStdString();
            // On dark ground the effects differ from the person's; on white they are exactly those
            // again, with nothing left over.
            EXPECT_EQ(ground == Qt::white, effects == own) << ground.name().toStdString();
        }
    }
}

TEST_F(PreviewTest, aLineThatGetsLighterOnAPhotoIsAsDarkAsBeforeWithoutIt)
{
    ISlide *slide = second->coreDocument()->slides()->item(0);
    tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, slide->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddLine(20, 20, 200, 200, nullptr));
    auto *line = static_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1));
    ASSERT_TRUE(line->outline().fill().isNull()) << "the theme's";
    // The line has no colour of its own, so the one that is seen comes from its style and the
    // theme.
    const QColor usual = line->style().lineRefColor().toRgb(line->colorScheme());
    // A ground slightly darker than the line, one slightly lighter, then none: on the first two
    // the line would almost vanish.
    for (const QColor &photo : { usual.darker(110), usual.lighter(110), QColor() }) {
        const SlideGrounds grounds(std::vector<ISlide *> { slide });
        if (photo.isValid())
            slide->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(photo)));
        else
            slide->removeBackground();
        grounds.keepWordsSeen();
        const drawing::Fill own = line->outline().fill();
        // A colour of its own is there only as long as the photo is. Afterwards the line follows
        // the theme again, as it did at first.
        EXPECT_EQ(photo.isValid(), !own.isNull());
        EXPECT_TRUE(own.isNull() || drawing::contrast(own.color().toRgb(line->colorScheme()), photo) > 1.5);
    }
}

TEST_F(PreviewTest, linesOfOneTextKeepOneColourUnlessNoneCanBeRead)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    ISlide *slide = second->coreDocument()->slides()->item(0);
    // Gives the number of different colours in the text after its ground was split into an upper
    // and a lower part.
    const auto inksOn = [&](const QColor &above, const QColor &below) {
        KTransToolGuard step(&second->undo(), u"halves"); // all is taken back
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        tv_stdptr<vynoldapi::Shapes> shapes, ofDesign;
        createShapes(second, slide->getShapeTree(), shapes.put());
        createShapes(second, master->getShapeTree(), ofDesign.put());
        EXPECT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 100, 0, 300, 400, nullptr));
        auto *box = static_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1));
        auto *text = dynamic_cast<KTextStreamBase *>(box->makeTextFrame()->ensureTextStream());
        // Four lines and 18 characters, as each of the three breaks counts as one.
        text->InsertText(0, 0, u"One\rTwo\rThree\rFour", 18, nullptr, 0);
        setInk(text, { 0, text->GetLength() }, Color::fromQColor(Qt::black), TxMerge);
        const SlideGrounds grounds(second->coreDocument());
        // The edge lies 47 points below the top of the page, so it runs through the text and some
        // lines stand above it, some below.
        const float middle = 47, width = float(slideSize(second->coreDocument()).width() / TwipsPerPoint);
        for (const QColor &color : { above, below }) {
            // The grounds are boxes on the master. Slides draw them below their own shapes, so
            // they are behind the words without being on the slide.
            EXPECT_EQ(S_OK, ofDesign->AddShape(oldapi::ZavAutoShapeType(1), 0, color == above ? 0 : middle, width, color == above ? middle : 500, nullptr));
            static_cast<VynIndividualShape *>(master->getShapeTree()->childAt(master->getShapeTree()->childCount() - 1))->setFill(drawing::Fill(Color::fromQColor(color)));
        }
        grounds.keepWordsSeen();
        keepLentSeen(slide); // as after any change of the master
        // A set keeps each colour once; its size is the answer.
        std::set<QRgb> inks;
        for (int at = 0; at < text->GetLength(); ++at) {
            tv_stdptr<KTextFontBase> font;
            EXPECT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), nullptr));
            inks.insert(drawing::FillFetcher(slide->getShapeTree()->colorScheme(), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor().rgb());
        }
        return inks.size();
    };
    // Some colour can be read on both orange and dark red, so the text stays in one piece.
    EXPECT_EQ(1u, inksOn(QColor(0xE07820), QColor(0xA02000)));
    // Also on a dark and a middle grey.
    EXPECT_EQ(1u, inksOn(QColor(0x4A4A4A), QColor(0xA0A0A0)));
    // White and almost black leave no colour for both, so the lines have to differ.
    EXPECT_EQ(2u, inksOn(Qt::white, QColor(0x200000)));
}

TEST_F(PreviewTest, wordsInWiderLettersCoverNothing)
{
    using drawing::TextAutoFit;
    ISlide *slide = second->coreDocument()->slides()->item(0);
    KTransToolGuard step(&second->undo(), u"wider"); // all is taken back
    tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, slide->getShapeTree(), shapes.put());
    // One column of boxes, given by how they fit their text, top and height in points. The first
    // has 30 points and the next box 20 below it; the second has room in itself; the third may
    // grow into free space; the fourth would grow into the shape at 300.
    const struct {
        TextAutoFit fit;
        float top, height;
        bool shrinks;
    } cases[] = { { TextAutoFit::None, 10, 30, true }, { TextAutoFit::None, 60, 100, false }, { TextAutoFit::ShapeToText, 170, 30, false }, { TextAutoFit::ShapeToText, 260, 30, true } };
    tv_stdptr<vynoldapi::Shape> below;
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 10, 300, 200, 50, below.put()));
    std::vector<drawing::AbstractShape *> boxes;
    for (const auto &c : cases) {
        tv_stdptr<vynoldapi::Shape> box;
        ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 10, c.top, 130, c.height, box.put()));
        boxes.push_back(slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1));
        dynamic_cast<KTextStreamBase *>(boxes.back()->makeTextFrame()->ensureTextStream())->InsertText(0, 0, u"Opening hours", 13, nullptr, 0);
        boxes.back()->textFrame()->setAutoFit(c.fit);
    }
    // Remembers the rooms while the words are still small; made later, it would take what already
    // overlaps for the usual state.
    const TextRooms rooms(slide);
    for (drawing::AbstractShape *box : boxes) {
        zav::KPropertyBagRef size(getDefaultTextPropTable());
        // At 26 points the words need two lines in a box 130 wide. From the top at 10 they reach
        // past 62, over the box that begins at 60.
        size.set(Chp::FontSize, int(26 * TwipsPerPoint));
        dynamic_cast<KTextStreamBase *>(box->textFrame()->textstream())->SetTextProp({ 0, 13 }, size.get(), TxMerge, 0, 0, nullptr);
        fitText(box);
    }
    // Decides after all boxes have their new size, since each can be in the way of another.
    rooms.keep();
    // Where the words would cover something they shrink; the others keep the way of fitting that
    // they had.
    for (size_t i = 0; i < boxes.size(); ++i)
        EXPECT_EQ(cases[i].shrinks ? TextAutoFit::ShrinkText : cases[i].fit, boxes[i]->textFrame()->autoFit()) << i;
}

TEST_F(PreviewTest, wordsOfChartsStayLegibleOnDarkBackgrounds)
{
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    ISlide *slide = second->coreDocument()->slides()->item(0);
    KTransToolGuard step(&second->undo(), u"chart"); // all is taken back
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> made;
    createShapes(second, slide->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 0, 0, 300, 200, 0, made.put()));
    chart::KCTChartLayer *chart = chart::chartOf(slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1));
    ASSERT_TRUE(chart);
    // The legend stands for the words of the chart. It has a text of its own in the chart, not in
    // the slide's list of shapes.
    const chart::PartRef legend { chart::Part::Legend };
    auto *text = dynamic_cast<KTextStreamBase *>(static_cast<drawing::AbstractTextFrame *>(chart->textFrame(legend))->textstream());
    ASSERT_TRUE(text);
    const QColor own(0x304050);
    setInk(text, { 0, text->GetLength() }, drawing::Color::fromQColor(own), TxMerge);
    // Reads from the chart's own account of its words, so it shows whether the change went through
    // to the chart and not only into the text.
    const auto shown = [&] { return drawing::FillFetcher(slide->getShapeTree()->colorScheme(), chart->wordsOf(legend).front()->runs.front().fill).fillColor(); };
    ASSERT_EQ(own, shown());
    // Gives the bars an almost black fill of their own in the chart's markup. clear() removes the
    // colour that was there, as a fill can have only one.
    EXPECT_EQ(S_OK, chart->edit([](chart::Node &root) {
        chart::Node *bars = root.make("c:chart/c:plotArea/c:barChart/c:ser/c:spPr/a:solidFill");
        bars->clear();
        bars->make("a:srgbClr")->setAttribute("val", "101010");
        return S_OK;
    }));
    KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
    // On the dark page the legend must be readable against black.
    EXPECT_LE(drawing::ReadableContrast, drawing::contrast(shown(), Qt::black));
    EXPECT_FALSE(chart->markup().contains("101010")) << "black bars on black";
    // On the light page again the legend has exactly the colour that was set by hand.
    KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
    EXPECT_EQ(own, shown());
}

TEST_F(PreviewTest, wordsThatLookAlikeStayAlikeInOtherColoursAndWhenTheMasterIsDrawn)
{
    using drawing::Color;
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    VynShapeTree *tree = second->coreDocument()->slides()->item(0)->getShapeTree();
    const auto change = [this](const std::function<void()> &edit) {
        KTransToolGuard step(&second->undo(), u"Edit");
        edit();
        step.done = 1;
    };
    // A new accent by way of the usual command, as people would choose other colours.
    const auto setAccent = [&](const QColor &accent) {
        ThemeSet set = colorsOf(master);
        auto colors = std::make_shared<drawing::ThemeColorScheme>(*set.colors);
        colors->setColor(Color::Accent1, Color::fromQColor(accent));
        set.colors = colors;
        EXPECT_EQ(S_OK, chooseThemeSet(set));
    };
    const QColor blue(0x1060B0);
    KTextStreamBase *text = nullptr;
    drawing::AbstractShape *logo = nullptr;
    change([&] {
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        setAccent(blue);
        logo = master->getShapeTree()->_createIndividualShape(1, -1);
        logo->setExtents({ 100000, 100000 });
        drawing::AbstractShape *box = tree->_createIndividualShape(1, -1);
        box->setExtents(QSizeF(300, 50) * EmuPerPoint);
        box->setFill(drawing::Fill::No);
        text = dynamic_cast<KTextStreamBase *>(box->makeTextFrame()->ensureTextStream());
        text->InsertText(0, 0, u"One two", 7, nullptr, 0);
        // “One ” takes its colour from the theme, “two” has the same blue as a fixed value. Nobody
        // can see the difference. The second number is a length: 4 letters from 0, then 3 from 4.
        setInk(text, { 0, 4 }, Color(Color::Accent1), TxMerge);
        setInk(text, { 4, 3 }, Color::fromQColor(blue), TxMerge);
    });
    // The theme's blue becomes a very dark red. The fixed blue would stay, and words that looked
    // alike would have two colours.
    change([&] { setAccent(0x300010); });
    const auto inkAt = [&](int at) {
        tv_stdptr<KTextFontBase> font;
        EXPECT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), nullptr));
        return drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr)).color().toRgb(tree->colorScheme()).name();
    };
    EXPECT_EQ(inkAt(0), inkAt(4));
    // Moving something on the master makes the slides check their words again. That mustn't part
    // the two words afterwards.
    change([&] { logo->setOffset({ 200000, 0 }); });
    EXPECT_EQ(inkAt(0), inkAt(4));
}

TEST_F(PreviewTest, titlesFollowTheirMasterAgainOnceTheyCanBeSeen)
{
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    ISlide *slide = second->coreDocument()->slides()->item(0);
    const auto change = [this](const std::function<void()> &edit) {
        KTransToolGuard step(&second->undo(), u"Edit");
        edit();
        step.done = 1;
    };
    KTextStreamBase *title = nullptr;
    drawing::AbstractShape *line = nullptr;
    // Also tells by isInherited whether the colour comes from the master or is set on the title.
    const auto inkOf = [&](int *isInherited) {
        tv_stdptr<KTextFontBase> font;
        EXPECT_EQ(S_OK, title->GetCurTextFont(0, font.put(), nullptr));
        return drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, isInherited)).color().toRgb(slide->getShapeTree()->colorScheme());
    };
    // Puts a white on the eight letters that is marked as lent: given for the sake of a ground,
    // not chosen by anybody. A plain white would have to stay.
    const auto lendWhite = [&] {
        change([&] { setInk(title, { 0, 8 }, drawing::lent(drawing::Color::fromQColor(Qt::white), {}, slide->getShapeTree()->colorScheme()), TxMerge); });
    };
    change([&] {
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        line = master->getShapeTree()->_createIndividualShape(1, -1);
        line->setExtents({ 100000, 100000 });
        title = dynamic_cast<KTextStreamBase *>(slidePlaceholders(slide).front()->makeTextFrame()->ensureTextStream());
        title->InsertText(0, 0, u"Question", 8, nullptr, 0);
    });
    int isInherited = 0;
    lendWhite();
    // The change is on the master, so the slide has to notice that the reason for the lent colour
    // is gone.
    change([&] { master->getShapeTree()->removeChild(line); });
    inkOf(&isInherited);
    EXPECT_TRUE(isInherited) << "what lay below it is gone";
    // Lent once more, to see the second way back: the master's title gets another colour.
    lendWhite();
    const QColor other(0x206020);
    change([&] {
        auto *designed = dynamic_cast<KTextStreamBase *>(GetPlaceholderShape(master, PlaceholderTitle)->makeTextFrame()->ensureTextStream());
        const TxBeanGCPRange all { 0, designed->GetLength() };
        tv_stdptr<IKTextFont> level;
        ASSERT_EQ(S_OK, designed->GetTextFonts(&all, 0, level.put()));
        level->SetTextFill(drawing::Fill(drawing::Color::fromQColor(other)));
    });
    // The new colour of the master shows on the slide, so the lent white no longer hides it.
    EXPECT_EQ(other.name(), inkOf(&isInherited).name());
}

TEST_F(PreviewTest, wordsLoseWhatTheyGotForAShapeThatIsNoLongerBelowThem)
{
    ISlide *slide = second->coreDocument()->slides()->item(0);
    // The date's place on the layout. The black block is put exactly there, so it lies behind the
    // date.
    const VynIndividualShape *designed = GetPlaceholderShape(slide->getFollowedSlide(), PlaceholderDate);
    ASSERT_TRUE(designed);
    KPresentationUndo &undo = second->undo();
    const auto step = [&](const std::function<void()> &change) {
        KTransToolGuard guard(&undo, u"change");
        change();
        guard.done = 1;
    };
    // Looks the date up anew each time, since undo and redo can remove the shape and bring it
    // back.
    const auto isSeenOn = [&](const QColor &ground) {
        tv_stdptr<KTextFontBase> font;
        auto *text = static_cast<KTextStreamBase *>(GetPlaceholderShape(slide, PlaceholderDate)->textFrame()->textstream());
        EXPECT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
        return drawing::contrast(drawing::FillFetcher(slide->getShapeTree()->colorScheme(), font->GetTextFill()).fillColor(), ground) >= 3;
    };
    drawing::AbstractShape *block = nullptr;
    // Three ways in which a dark block stops lying behind the words: it moves off the slide, turns
    // light, or is deleted.
    const std::pair<const char *, std::function<void()>> changes[] = {
        { "moved away", [&] { block->setOffset({ 0, -9000000 }); } },
        { "light", [&] { block->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::white))); } },
        { "deleted", [&] { slide->getShapeTree()->removeChild(block); } },
    };
    for (const auto &[what, change] : changes) {
        SCOPED_TRACE(what);
        // The block is made before the date, so the date lies above it and gets light letters in
        // the same step.
        step([&] {
            block = LayoutCreator::CreateShape(slide, 0);
            block->setTransform2D(*designed->transform2DFetcher());
            block->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::black)));
            AddHeadersFooters(slide, { const_cast<VynIndividualShape *>(designed) });
        });
        EXPECT_TRUE(isSeenOn(Qt::black));
        step(change);
        EXPECT_TRUE(isSeenOn(Qt::white));
        // One undo brings back the block and the light letters together; the second removes both
        // shapes, so the next round starts from an empty place.
        EXPECT_EQ(S_OK, undo.Undo(0, 1));
        EXPECT_TRUE(isSeenOn(Qt::black));
        EXPECT_EQ(S_OK, undo.Undo(0, 1));
    }

    // The same for what the design draws below them.
    drawing::ShapeTree *design = second->coreDocument()->designs()->masterItem(0)->getShapeTree();
    // Here the date exists first and the block comes later, on the master. SlideGrounds is made
    // between the two, while the ground is still light.
    step([&] {
        AddHeadersFooters(slide, { const_cast<VynIndividualShape *>(designed) });
        const SlideGrounds grounds(std::vector<ISlide *> { slide });
        block = design->createIndividualShape(drawing::ShapeRect);
        block->setTransform2D(*designed->transform2DFetcher());
        block->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::black)));
        grounds.keepWordsSeen();
    });
    EXPECT_TRUE(isSeenOn(Qt::black));
    // Removing it from the master must reach the words on the slide without any SlideGrounds
    // around it.
    step([&] { design->removeChild(block); });
    EXPECT_TRUE(isSeenOn(Qt::white));
}

TEST_F(PreviewTest, shadowsThatSetLightWordsOffDontBlurDarkOnes)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    // A full black shadow would merge with dark letters. A mostly transparent one and a yellow one
    // don't, so they stay.
    const struct {
        QColor shadow;
        bool isKept;
    } cases[] = { { Qt::black, false }, { QColor(0, 0, 0, 110), true }, { Qt::yellow, true } };
    for (const auto &c : cases) {
        KTransToolGuard step(&second->undo(), u"shadow"); // all is taken back
        // Starts dark, where light words have a use for a dark shadow.
        KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
        tv_stdptr<ISlide> slide;
        ASSERT_EQ(S_OK, newSlide(0, layoutOfType(master, vyLayoutTitleOnly), slide.put()));
        auto *text = dynamic_cast<KTextStreamBase *>(GetPlaceholderShape(slide.get(), PlaceholderTitle)->makeTextFrame()->ensureTextStream());
        text->InsertText(0, 0, u"Savings", 7, nullptr, 0);
        drawing::EffectList effects;
        effects.mutableOuterShadow().color = drawing::Color::fromQColor(c.shadow);
        const auto shadow = zbase::adoptPtr(drawing::DlEffectList::NewInstance(effects));
        zav::KPropertyBagRef look(getDefaultTextPropTable());
        look.set(Chp::Effects, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(shadow.get())));
        text->SetTextProp({ 0, 7 }, look.get(), TxMerge, 0, 0, nullptr);
        // The words get dark on the light page, and the shadow has to be judged anew.
        KxVynBackGroundStylesGalleryCommand::setMode(master, 0);
        tv_stdptr<KTextFontBase> font;
        ASSERT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(0), font.put(), nullptr));
        const drawing::OuterShadowEffect *seen = font->GetTextEffects().getOuterShadow();
        // It may get another colour but mustn't vanish: people set it to mark these words.
        ASSERT_TRUE(seen) << "a mark that somebody made";
        const QColor color = seen->color.toRgb(drawing::SchemeColorInterpreter());
        // rgb() leaves transparency out, so only the hue and lightness are compared here.
        EXPECT_EQ(c.isKept, color.rgb() == c.shadow.rgb());
        // The replaced shadow has to stand off from black letters.
        EXPECT_TRUE(c.isKept || drawing::contrast(color, Qt::black) >= drawing::ReadableContrast);
        if (c.isKept)
            continue;
        // Back on a dark page the shadow must be exactly the one that was set, transparency
        // included.
        KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
        font.reset();
        ASSERT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(0), font.put(), nullptr));
        EXPECT_EQ(c.shadow, font->GetTextEffects().getOuterShadow()->color.toRgb(drawing::SchemeColorInterpreter())) << "on dark ground again";
    }
}

TEST_F(PreviewTest, titlesStayBesideWhatPeoplePlacedWhereverADesignWantsThem)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    // All four pairs: whether the new place is free, and whether the title was laid out before.
    // The second must make no difference, since a slide that nobody has looked at yet has no
    // layout to go by.
    for (const auto &[isFree, wasShown] : { std::pair(false, false), { false, true }, { true, false }, { true, true } }) {
        KTransToolGuard step(&second->undo(), u"design"); // all is taken back
        tv_stdptr<ISlide> slide;
        ASSERT_EQ(S_OK, newSlide(0, layoutOfType(master, vyLayoutTitleOnly), slide.put()));
        VynIndividualShape *title = GetPlaceholderShape(slide.get(), PlaceholderTitle);
        dynamic_cast<KTextStreamBase *>(title->makeTextFrame()->ensureTextStream())->InsertText(0, 0, u"Savings", 7, nullptr, 0);
        // The new design wants the title one height further down.
        const QRectF usual = title->transform2DFetcher()->rect(), lower = usual.translated(0, usual.height());
        VynIndividualShape *bar = LayoutCreator::CreateShape(slide.get(), 0);
        // The bar fills that new place, or begins right below it when the place is to be free.
        bar->setOffset(isFree ? lower.bottomLeft() : lower.topLeft());
        bar->setExtents(usual.size());
        bar->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::blue)));
        if (wasShown)
            title->textFrame()->textVisual()->calcTextRegion(nullptr, true, 0);
        tv_stdptr<IMaster> other;
        ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
        // On a copy of the master, so that the title's place is all that differs between the two
        // designs.
        GetPlaceholderShape(layoutOfType(other.get(), vyLayoutTitleOnly), PlaceholderTitle)->setOffset(lower.topLeft());
        GetPlaceholderShape(layoutOfType(other.get(), vyLayoutTitleOnly), PlaceholderTitle)->setExtents(lower.size());
        ASSERT_EQ(S_OK, changeSlideDesign({ slide.get() }, other.get()));
        // The title follows the design into a free place. Where the bar is in the way it stays
        // where it was.
        EXPECT_EQ(isFree ? lower.top() : usual.top(), title->transform2DFetcher()->rect().top());
    }
}

TEST_F(PreviewTest, titlesKeepTheirSideWhereSomethingLiesAtTheOther)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"design"); // all is taken back
    const auto align = [](VynIndividualShape *title, int side) {
        auto *text = dynamic_cast<KTextStreamBase *>(title->makeTextFrame()->ensureTextStream());
        const TxBeanGCPRange all { 0, text->GetLength() };
        tv_stdptr<IKTextPara> level;
        ASSERT_EQ(S_OK, text->GetTextParas(&all, 0, level.put()));
        level->SetAlignment(side);
    };
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    ISlideLayout *layout = layoutOfType(master, vyLayoutTitleOnly);
    // One design begins its titles at the left, the other ends them at the right; everything else
    // is equal.
    align(GetPlaceholderShape(layout, PlaceholderTitle), TxAlignLeft);
    align(GetPlaceholderShape(layoutOfType(other.get(), vyLayoutTitleOnly), PlaceholderTitle), TxAlignRight);
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(0, layout, slide.put()));
    VynIndividualShape *title = GetPlaceholderShape(slide.get(), PlaceholderTitle);
    auto *text = dynamic_cast<KTextStreamBase *>(title->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Savings", 7, nullptr, 0);
    const QRectF place = title->transform2DFetcher()->rect();
    VynIndividualShape *bar = LayoutCreator::CreateShape(slide.get(), 1);
    // The bar covers the right half of the title's place, from its centre on. Short words at the
    // left don't touch it.
    bar->setOffset(place.center() - QPointF(0, place.height() / 2));
    bar->setExtents({ place.width() / 2, place.height() });
    bar->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::blue)));
    // The design's alignment would push the words onto the bar.
    ASSERT_EQ(S_OK, changeSlideDesign({ slide.get() }, other.get()));
    tv_stdptr<KTextParaBase> para;
    int side = -1;
    ASSERT_EQ(S_OK, text->GetCurTextPara(0, para.put(), nullptr));
    para->GetAlignment(&side);
    // So the title keeps the side that it had, though the design says otherwise.
    EXPECT_EQ(TxAlignLeft, side);
}

TEST_F(PreviewTest, contentsStayReadableWhereADesignHasALowPlaceForThem)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"design"); // all is taken back
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    VynIndividualShape *low = GetPlaceholderShape(layoutOfType(other.get(), vyLayoutObject), PlaceholderObject);
    const QSizeF size = low->transform2DFetcher()->extents();
    // Sets the place that was inherited so far as the shape's own, so that the new size has one to
    // go with.
    low->setOffset(low->transform2DFetcher()->offset());
    // Half as wide and a tenth as high: much too low for six lines or a photo.
    low->setExtents({ size.width() / 2, size.height() / 10 });
    tv_stdptr<ISlide> list, photo;
    ASSERT_EQ(S_OK, newSlide(0, layoutOfType(master, vyLayoutObject), list.put()));
    ASSERT_EQ(S_OK, newSlide(1, layoutOfType(master, vyLayoutObject), photo.put()));
    VynIndividualShape *text = GetPlaceholderShape(list.get(), PlaceholderObject), *picture = GetPlaceholderShape(photo.get(), PlaceholderObject);
    const QString points = QStringLiteral("Point\rPoint\rPoint\rPoint\rPoint\rPoint");
    // One list that would have to shrink far, and one picture that would be squeezed; both slides
    // change in the same call.
    text->makeTextFrame()->ensureTextStream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(points.utf16()), points.size(), nullptr, 0);
    text->textFrame()->setAutoFit(drawing::TextAutoFit::ShrinkText);
    // A picture without data is enough, as only its place is examined.
    picture->setPicture(drawing::Fill(drawing::FillPicture));
    ASSERT_TRUE(picture->isPicture());
    picture->setOffset(picture->transform2DFetcher()->offset());
    picture->setExtents(size);
    ASSERT_EQ(S_OK, changeSlideDesign({ list.get(), photo.get() }, other.get()));
    // Words keep at least nine tenths of their size and the picture nine tenths of its height, so
    // neither is forced into the low place.
    EXPECT_LE(0.9, text->textFrame()->fontScale());
    EXPECT_LE(0.9 * size.height(), picture->extents().height());
}

TEST_F(PreviewTest, noPhotoIsReadToTryADesign)
{
    // Knows its size and checksum without being read, as a photo that still lies in the file.
    // Reading it fails the test.
    struct Photo : zbase::ByteSource {
        int64_t size() const override { return 1 << 20; }
        uint32_t checksum() const override { return 1; }
        QByteArray read() const override
        {
            ADD_FAILURE() << "hundreds of them stop the window";
            return {};
        }
    };
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"design"); // all is taken back
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(0, layoutOfType(master, vyLayoutObject), slide.put()));
    drawing::Fill photo(drawing::FillPicture);
    // The picture is made from the source alone, so the placeholder really holds the photo while
    // its data stays unread.
    photo.mutableBlip().setBlipAtom(drawing::createBlipAtom(BlipJpeg, std::make_shared<Photo>()).get());
    GetPlaceholderShape(slide.get(), PlaceholderObject)->setPicture(photo);
    // Changing the design has to place the picture by what is known already. The failure would
    // come from read() during this call.
    EXPECT_EQ(S_OK, changeSlideDesign({ slide.get() }, other.get()));
}

TEST_F(PreviewTest, wordsThatNeverShrankStayOnThePageOfAnotherDesign)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"design"); // all is taken back
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    VynIndividualShape *low = GetPlaceholderShape(layoutOfType(other.get(), vyLayoutObject), PlaceholderObject);
    const QRectF usual = low->transform2DFetcher()->rect();
    // The place for the contents is the lowest fifth of the usual one: it begins at 80 of 100
    // parts and ends at the same lower edge.
    low->setOffset(usual.topLeft() + QPointF(0, usual.height() * 0.8));
    low->setExtents({ usual.width(), usual.height() * 0.2 });
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(0, layoutOfType(master, vyLayoutObject), slide.put()));
    drawing::AbstractTextFrame *text = GetPlaceholderShape(slide.get(), PlaceholderObject)->makeTextFrame();
    const QString points = QStringLiteral("Point\rPoint\rPoint\rPoint\rPoint\rPoint");
    text->ensureTextStream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(points.utf16()), points.size(), nullptr, 0);
    // This text was set never to shrink, which did no harm while the place was large.
    text->setAutoFit(drawing::TextAutoFit::None);
    ASSERT_EQ(S_OK, changeSlideDesign({ slide.get() }, other.get()));
    // In the low place six lines would run off the page, so the text has to shrink after all, and
    // by a real amount.
    EXPECT_EQ(drawing::TextAutoFit::ShrinkText, text->autoFit());
    EXPECT_GT(1, text->fontScale());
}

TEST_F(PreviewTest, textsFollowEachDesignAndTheFirstOneWhenItComesBack)
{
    // The place is half as high as the words, so they clearly run over it.
    constexpr double Clear = 0.5;
    using drawing::TextAutoFit;
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"design"); // all is taken back
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    ISlideLayout *layout = layoutOfType(master, vyLayoutObject);
    // The title fits exactly, while the contents need twice the room that they have. Neither may
    // keep anything from the other design once the first is back.
    const struct {
        PlaceholderType type;
        QString words;
        double room; ///< by the height of the words
    } texts[] = { { PlaceholderTitle, QStringLiteral("Tides"), 1 }, { PlaceholderObject, QStringLiteral("High\rLow\rHigh\rLow\rHigh\rLow"), Clear } };
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(0, layout, slide.put()));
    for (const auto &text : texts) {
        VynIndividualShape *shape = GetPlaceholderShape(slide.get(), text.type), *place = GetPlaceholderShape(layout, text.type);
        // Set on the layout, so the slide's shapes inherit it and have nothing of their own.
        place->makeTextFrame()->setAutoFit(TextAutoFit::None);
        shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(text.words.utf16()), text.words.size(), nullptr, 0);
        // Measured after the words are in, and turned from twips into the unit of the shapes.
        const double height = upToDateText(shape)->calcTextRegion(nullptr, true, 0).height() * EmuPerTwip;
        place->setTransform2D(*place->transform2DFetcher());
        place->setExtents({ place->extents().width(), height * text.room });
    }
    // To the other design and back to the first one.
    for (IMaster *design : { other.get(), master }) {
        ASSERT_EQ(S_OK, changeSlideDesign({ slide.get() }, design));
        for (const auto &text : texts) {
            drawing::AbstractTextFrame *frame = GetPlaceholderShape(slide.get(), text.type)->textFrame();
            // After the return nothing shrinks, and the frame has no setting of its own:
            // testAutoFit() would tell of one that merely says the same.
            EXPECT_TRUE(design == other.get() || (frame->autoFit() == TextAutoFit::None && !frame->testAutoFit())) << text.type;
            tv_stdptr<KTextFontBase> font;
            int isInherited = 0;
            ASSERT_EQ(S_OK, static_cast<KTextStreamBase *>(frame->textstream())->GetCurTextFont(0, font.put(), nullptr));
            font->GetPropA(Chp::FontSize, &isInherited);
            // Fitting must work without setting a size on the words, or they would stop following
            // the design.
            EXPECT_TRUE(isInherited) << text.type << ": as large as in other slides";
        }
    }
}

TEST_F(PreviewTest, titlesOfANewDesignEndBesideTheLogosThatComeAlong)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"logo"); // all is taken back
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    const QRectF wide = GetPlaceholderShape(master, PlaceholderTitle)->transform2DFetcher()->rect();
    // The title of the old design ends 1200000 before the usual edge and the logo begins 1000000
    // before it, so there is a gap of 200000 between them.
    GetPlaceholderShape(master, PlaceholderTitle)->setExtents({ wide.width() - 1200000, wide.height() });
    drawing::AbstractShape *logo = master->getShapeTree()->_createIndividualShape(1, -1);
    logo->setOffset(wide.topRight() - QPointF(1000000, 0));
    logo->setExtents({ 900000, 600000 });
    // Marks the logo as drawn by a person. What belongs to the old design itself would stay behind
    // with it.
    logo->setUserDrawn(true);
    ASSERT_EQ(S_OK, copyDesignShape(master, other.get()));
    const QRectF title = GetPlaceholderShape(other.get(), PlaceholderTitle)->transform2DFetcher()->rect();
    EXPECT_EQ(wide.topLeft(), title.topLeft());
    // The new design's title was wide enough to run under the logo. Now it ends where the logo
    // begins; its upper left corner stays.
    EXPECT_NEAR(logo->offset().x(), title.right(), 1);
}

TEST_F(PreviewTest, titlesOfANewDesignEndAboveTheLineThatRanBelowTheOldOnes)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    KTransToolGuard step(&second->undo(), u"line"); // all is taken back
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    VynIndividualShape *old = GetPlaceholderShape(master, PlaceholderTitle);
    const QRectF usual = old->transform2DFetcher()->rect();
    // The old title is two thirds as high as the usual one. The line runs at 0.64 of the usual
    // height, so just above the lower edge of the old box.
    old->setExtents({ usual.width(), usual.height() * 2 / 3 });
    drawing::AbstractShape *line = master->getShapeTree()->_createIndividualShape(1, -1);
    line->setOffset({ usual.left(), usual.top() + usual.height() * 0.64 }); // in the box, as many designs have it, but below the words
    line->setExtents({ usual.width(), 0 });
    line->setUserDrawn(true);
    ASSERT_EQ(S_OK, copyDesignShape(master, other.get()));
    const QRectF title = GetPlaceholderShape(other.get(), PlaceholderTitle)->transform2DFetcher()->rect();
    EXPECT_EQ(usual.topLeft(), title.topLeft());
    // The new title was a third higher than the line allows and is cut at it; its upper left
    // corner stays.
    EXPECT_NEAR(line->offset().y(), title.bottom(), 1);
}

TEST_F(PreviewTest, footersSayTheSameInTheLookOfANewDesign)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    constexpr int Polish = 0x415, English = 0x409;
    KTransToolGuard step(&second->undo(), u"footers"); // all is taken back
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(master, document, -1, other.put()));
    const auto textOf = [](IMaster *design, PlaceholderType type) {
        return dynamic_cast<KTextStreamBase *>(GetPlaceholderShape(design, type)->makeTextFrame()->ensureTextStream());
    };
    // Gives what is set on the run itself, or 0 when nothing is.
    const auto valueOf = [](KTextStreamBase *text, int at, uint32_t id) {
        zav::KPropertyBagRef run;
        return SUCCEEDED(text->GetCurChpx(text->LocateSpanGCP(at), run.put(), nullptr)) && run.has(id) ? int(run.value(id)) : 0;
    };
    for (const PlaceholderType type : { PlaceholderFooter, PlaceholderSlideNumber }) {
        KTextStreamBase *old = textOf(master, type), *now = textOf(other.get(), type);
        old->InsertText(0, 0, u"Page ", 5, nullptr, 0);
        // The old footers have 30 points and one language, the new ones 9 points and another, so
        // each property tells which design it came from.
        for (const auto &[text, points] : { std::pair(old, 30), { now, 9 } }) {
            zav::KPropertyBagRef size(getDefaultTextPropTable());
            size.set(Chp::FontSize, int(points * TwipsPerPoint));
            size.set(Chp::Language, text == old ? Polish : English);
            text->SetTextProp({ 0, text->GetLength() }, size.get(), TxMerge, 0, 0, nullptr);
        }
    }
    ASSERT_EQ(S_OK, copyDesignShape(master, other.get()));
    for (const PlaceholderType type : { PlaceholderFooter, PlaceholderSlideNumber }) {
        KTextStreamBase *text = textOf(other.get(), type);
        // The words came over, including “Page ” in front.
        EXPECT_EQ(textOf(master, type)->GetLength(), text->GetLength());
        // The size is a matter of looks and stays that of the new design. The language belongs to
        // the words and comes with them.
        EXPECT_EQ(int(9 * TwipsPerPoint), valueOf(text, 0, Chp::FontSize));
        EXPECT_EQ(Polish, valueOf(text, 0, Chp::Language));
        // Position 5 is right after “Page ”. For the slide number a field must stand there, not
        // the digits that it showed.
        EXPECT_EQ(type == PlaceholderSlideNumber ? TxFieldSlideNumber : TxFieldNone, valueOf(text, 5, Chp::FieldType)) << "the number goes on counting";
    }
}

TEST_F(PreviewTest, coloursOfSingleSlidesStayUntilAllGetOthers)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    ISlide *slide = document->slides()->item(0);
    const std::vector<ThemeSet> sets = colorSets();
    // One set for the slide and another for all later; the first may be what the master has
    // already.
    ASSERT_LE(3u, sets.size());
    KTransToolGuard step(&second->undo(), u"colours");
    // Gives colours to the single slide; the next line makes sure that the master has others.
    ASSERT_EQ(S_OK, sets[1].applyTo(slide));
    ASSERT_FALSE(sets[1].isIn(master));
    // A copy of the values, since the slide's own scheme is what the steps below might change.
    const drawing::ThemeColorScheme own(*slide->getThemeAgent()->colorScheme());
    // Neither a dark page nor other fonts are a choice of colours, so the slide keeps its own.
    KxVynBackGroundStylesGalleryCommand::setMode(master, 2);
    EXPECT_EQ(S_OK, chooseThemeSet(fontSets().front()));
    EXPECT_TRUE(own == *slide->getThemeAgent()->colorScheme());
    // Now people choose colours for all, and that includes the slide.
    EXPECT_EQ(S_OK, chooseThemeSet(sets[2]));
    EXPECT_TRUE(sets[2].isIn(master));
    EXPECT_TRUE(sets[2].isIn(slide));
    // The slide has the colours by following its master and not by a second copy of its own, so
    // later choices reach it as well.
    EXPECT_FALSE(slide->getThemeOverride());
    step.done = 1;
}

TEST_F(PreviewTest, galleriesMayBePaintedAfterTheirPresentationWent)
{
    KxVynDesignModel designs(nullptr);
    KLayoutThumbnailModel layouts(nullptr);
    designs.fetchItems();
    layouts.fetchItems();
    // A header comes before the used designs, so the first of them may be entry 0 or 1.
    ASSERT_TRUE(designs.usedAt(0) || designs.usedAt(1));
    ASSERT_LT(3, layouts.count());
    // The presentation goes while both lists still hold pointers to its masters and layouts.
    second->Close(VARIANT_FALSE);
    QImage page(300, 200, QImage::Format_RGB32);
    QPainter painter(&page);
    for (KGalleryAbstractModel *model : { static_cast<KGalleryAbstractModel *>(&designs), static_cast<KGalleryAbstractModel *>(&layouts) }) {
        // No entry was drawn before, so none has a picture to fall back on: each has to notice
        // that what it shows is gone.
        for (int i = 0; i < model->count(); ++i)
            model->element(i)->drawItem(&painter, page.rect(), {});
    }
}

// As a script may undo it while people look for one.
TEST_F(PreviewTest, layoutsThatWentMeanwhileAreNotApplied)
{
    KPresentation *document = second->coreDocument();
    IMaster *master = document->designs()->masterItem(0);
    {
        // The copied layout is a step of its own, so that one undo removes exactly that.
        KTransToolGuard step(&second->undo(), u"Layout");
        tv_stdptr<ISlideLayout> layout;
        ASSERT_EQ(S_OK, DuplicateLayout(master, master->followLayout(0), layout.put()));
        step.done = 1;
    }
    KxGallerySlideLayoutCommand command(nullptr, nullptr);
    KGalleryAbstractModel *gallery = command.dataSource();
    // The list is filled while the copy exists and keeps an entry for it.
    gallery->fetchItems();
    const int layouts = master->followLayoutCount();
    ISlideBase *const former = document->slides()->item(0)->getFollowedSlide();
    // Undone through the document's own interface, as a script would, with the gallery still open.
    ASSERT_EQ(S_OK, second->Undo(1));
    ASSERT_EQ(layouts - 1, master->followLayoutCount());
    // Clicks the last entry of the list as it was filled. The entry is there, but one layout fewer
    // exists.
    Q_EMIT gallery->indexClicked(gallery->count() - 1);
    // The slide keeps its layout: nothing was applied in place of the one that went.
    EXPECT_EQ(former, document->slides()->item(0)->getFollowedSlide());
}
