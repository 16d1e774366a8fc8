// Every command, in every situation that people are in when they press its button: it does its work, or it is off.
#include "core/app/command/commands.h"
#include "core/app/dialog/message_box.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/sub_window.h"
#include "core/chart/chart_view.h"
#include "core/layer/clipboard.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/settings_store.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/macros.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/tables/table_object.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QDialog>
#include <QElapsedTimer>
#include <QFile>
#include <QMdiSubWindow>
#include <QMouseEvent>
#include <QPainter>
#include <QRegularExpression>
#include <QSet>
#include <QTimer>

#include <limits>
#include <random>

#include <time.h>

using zbase::tv_stdptr;

namespace {

// The order is shared with kNames, which is indexed by int(situation), so a new entry needs its
// name at the same place there. NothingOpen has to stay last: the tests that choose by chance draw
// from In(number(int(In::NothingOpen))), which yields every situation before it and never itself.
enum class In { NoSelection, Text, Shape, Cells, Chart, SeveralShapes, Diagram, DiagramPoint, Series, Equation, Master, SeveralSlides, Section, Outline, Notes, NothingOpen };
constexpr const char *kNames[] = { "nothing selected", "text", "shape", "cells", "chart", "several shapes", "diagram", "diagram point", "series of a chart", "equation", "master", "several slides", "section", "outline", "notes", "nothing open" };

/// They end the program, its windows or the presentation, or open another program.
const QSet<uint32_t> kLeft { CmdOpenHyperlink, CmdExit, CmdCloseFile, CmdCloseWindow, CmdMoveToNewWindow, CmdUndo, CmdRedo, CmdUndoList, CmdRedoList };

/// It goes on, and watches whatever comes later.
const QSet<uint32_t> kGoOn { CmdRecordMacro };

/// What they ask for may be so already, or shows nowhere but under the pointer.
const QSet<uint32_t> kMayChangeNothing { CmdNormal, CmdSlideMaster, CmdSelectObjects, CmdSelectAll, CmdPaste, CmdEditText, CmdAddText,
    CmdClearFormats, CmdClearWordArt, CmdBringToFront, CmdBringForward, CmdNormalAlignControl, CmdSlideTransApplyToAll, CmdZoomCombo,
    CmdDrawCustomLine, CmdDrawCustomCurve, CmdDrawCustomFreeform, CmdDrawCustomScribble, CmdDrawCustomLineByRebuild,
    CmdDrawCustomCurveByRebuild, CmdDrawCustomFreeformByRebuild, CmdDrawCustomScribbleByRebuild, CmdConvertObjectToPath,
    CmdConvertObjectToPathByRebuild, CmdTableBorderColor, CmdTableBorderStyle, CmdTableBorderWidth, // the pen of the next border
    CmdEquationProfessional, CmdEquationProfessionalPopup, CmdEquationCenteredAsGroupAlignPopup };
/// What new diagrams and charts look like anyway; and a point without others below is all of its branch.
const QSet<uint32_t> kSoInNewObjects { CmdFillColor, CmdRecentFillColor, CmdFormatAlignCenter, CmdOrgChartSelectBranch };

// A base of its own, named before WindowTest, because bases are constructed in the order they are
// listed: the command settings are loaded before the constructor of WindowTest runs. As a member
// of EveryCommand it would come after it.
struct Commands {
    Commands() { KxApplication::instance()->setupXmlFromSettings(QStringLiteral("res/vynostrel.zui"), false); }
};

// Brings a deck into one of the situations with goTo(), and records what can be seen of a command
// in two ways: trace() for windows, selection and settings, file() for the parts of the written
// deck. tidy() ends what a command left open. The tests combine these with the length of the undo
// history, so that one deck can serve many commands in a row.
struct EveryCommand : Commands, WindowTest {
    EveryCommand()
    {
        // A modal dialog runs an event loop of its own, in which this timer still fires; closing
        // the dialog lets the command return. The ticks come every two seconds whatever is open,
        // so a dialog may be closed sooner than two seconds after it appeared. It counts in opened
        // like those that the prepared answers reject.
        QObject::connect(&patience, &QTimer::timeout, [this] {
            if (QWidget *dialog = QApplication::activeModalWidget()) {
                ++opened;
                dialog->close();
            }
        });
        patience.start(2000);
    }
    // Makes the deck that goTo() relies on. A new presentation has one slide and three are
    // inserted behind it, so slides 0 to 3 exist, and all the things stand on slide(1). goTo()
    // picks them by index: 0 is the shape with words, 1 the table, 2 the chart, 3 a second shape,
    // 4 the diagram and 5 the text box for the equation.
    void makeDeck()
    {
        deck = program->addPresentation();
        IPresentation *model = deck->coreDocument();
        for (int i = 1; i < 4; ++i)
            insertSlide(model, i, tv_stdptr<ISlide>().put());
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> made[Things];
        createShapes(deck, slide(1)->getShapeTree(), shapes.put());
        shapes->AddShape(oldapi::ZavAutoShapeType(1), 50, 50, 100, 60, made[0].put());
        auto *words = dynamic_cast<KTextStreamBase *>(getCoreShapeOfApiShape(made[0].get())->textFrame()->ensureTextStream());
        insertPlainText(words, 0, QStringLiteral("Some words"));
        shapes->AddTable(3, 3, 200, 50, 200, 100, made[1].put());
        shapes->AddChart2(-1, 51, 50, 200, 300, 200, true, made[2].put());
        shapes->AddShape(oldapi::ZavAutoShapeType(9), 120, 70, 80, 80, made[3].put());
        shapes->AddSmartArt(KVariant(), 400, 50, 200, 150, made[4].put());
        shapes->AddTextbox(oldapi::ZavTextOrientation(1), 400, 300, 200, 50, made[5].put());
        // Ids are kept and not pointers: thing() looks the shape up anew at each call, so it gives
        // null once a command has deleted the shape, and finds it again when undoing brings it
        // back under its id.
        for (int i = 0; i < Things; ++i)
            things[i] = getCoreShapeOfApiShape(made[i].get())->id();
        // The equation goes where the selection is, so the window, the normal view and the right
        // slide have to be set up before the text box is selected.
        goTo(In::NoSelection);
        selectShapes({ thing(5) }, true);
        EXPECT_EQ(S_OK, equations::insert(QStringLiteral("(a+b)/2")));

        selectShapes({ thing(0) }, true);
        EXPECT_EQ(S_OK, animations::apply(findEffectCatalogueEntry(KEzuEffect::Entrance, 10), animations::Others::Go));
        tv_stdptr<vynoldapi::Comments> comments;
        tv_stdptr<vynoldapi::Comment> comment;
        tv_stdptr<vynoldapi::_Slide> page;
        tv_stdptr<vynoldapi::Slides> pages;
        forScripts(deck)->get_Slides(pages.put());
        // The scripting interface counts from 1, so Item(2) is the same page as slide(1), the one
        // with the things. The same goes for AddBeforeSlide(2) below: the section named there
        // begins at this page, and goTo() and trace() ask for it as number 2.
        pages->Item(KVariant(2), page.put());
        page->get_Comments(comments.put());
        EXPECT_EQ(S_OK, comments->Add(10, 10, zbase::tv_bstr(u"Ann").get(), zbase::tv_bstr(u"A").get(), zbase::tv_bstr(u"Nice").get(), comment.put()));

        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        made[0]->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        link->put_Address(zbase::tv_bstr(u"https://example.org").get());
        tv_stdptr<vynoldapi::SectionProperties> sections;
        int32_t number = 0;
        forScripts(deck)->get_SectionProperties(sections.put());
        EXPECT_EQ(S_OK, sections->AddBeforeSlide(2, zbase::tv_bstr(u"Second").get(), &number));
    }
    /// Some of the commands save: never the file itself.
    KVPresentation *openCopy(const QString &path)
    {
        // The counter gives each copy a name of its own. QFile::copy() doesn't overwrite, so a
        // second deck under the same name would fail.
        const QString copy = program->folder.filePath(QStringLiteral("strange%1.pptx").arg(++copies));
        // A copy takes over the permissions of its source. Without the second call a deck that is
        // read-only would stay so, and commands that save would fail for that reason alone.
        const bool isOwn = QFile::copy(path, copy) && QFile::setPermissions(copy, QFile::ReadOwner | QFile::WriteOwner);
        EXPECT_TRUE(isOwn) << path.toStdString();
        return isOwn ? program->open(copy) : nullptr;
    }
    // Counts from 0. Loops below run until this gives null, which is how they find the end of the
    // deck.
    ISlide *slide(int index) const { return deck->coreDocument()->slides()->item(index); }
    drawing::AbstractShape *thing(int index) const { return shapeOfSlide(slide(1), things[index]); }
    // Random commands may have deleted some of the things. Ask this before goTo() with a situation
    // that needs a shape, since for cells it goes through thing(1) without a check.
    bool hasAll() const
    {
        return std::all_of(std::begin(things), std::end(things), [this](const auto &id) { return shapeOfSlide(slide(1), id); });
    }
    // Null without a deck, as in NothingOpen; goTo() then does nothing and trace() stops after
    // what belongs to the program as a whole.
    KVDocumentWindow *view() const { return deck ? static_cast<KVDocumentWindow *>(deck->documentWindows()->activeWindow()) : nullptr; }
    int stepCount() const { return deck ? deck->undo().GetUndoCount() : 0; }

    /// Of the last ones those that are named for scripts, or not at all.
    std::string stepsForScripts(int steps) const
    {
        // The list is handed over to the caller: each name is released with SysFreeString(), then
        // the array itself with free(). The names of the last steps are what people read in the
        // undo list, so one that is empty or begins with "VBA-" is returned in quotes; an empty
        // result means that all of them can be shown.
        BSTR *names = nullptr;
        int count = 0;
        std::string found;
        deck->undo().GetUndoList(&names, steps, &count);
        for (int i = 0; i < count; ++i) {
            const QString name = bstrToQString(names[i]);
            if (name.isEmpty() || name.startsWith(QLatin1String("VBA-")))
                found += '"' + name.toStdString() + '"';
            SysFreeString(names[i]);
        }
        free(names);
        return found;
    }

    // Starts from the same ground each time, whatever the last command left: window active, normal
    // view, slide(1) selected, a known pane active. Only then comes what is special to the
    // situation. Each test calls it again before every command, because the one before may have
    // moved the selection.
    void goTo(In situation)
    {
        KVDocumentWindow *window = view();
        if (!window)
            return;
        window->Activate();
        window->showViewType(situation == In::Master ? ViewType::SlideMaster : ViewType::Normal);
        if (situation == In::Master)
            return;
        window->selection()->SelectSlide(slide(1), 0);
        const bool isInList = situation == In::SeveralSlides || situation == In::Section;
        // The active pane decides what a command is about. With several slides or a section it has
        // to be the list of slides, otherwise the slide itself; outline and notes replace this
        // choice just below.
        window->GetPaneByKind(isInList ? ThumbnailsView : SlideView)->ActivatePane();
        if (situation == In::Outline)
            showOutline();
        if (situation == In::Notes)
            window->GetPaneByKind(NotesView)->ActivatePane();
        if (situation == In::Section)
            window->focusSection(2);
        if (situation == In::SeveralSlides)
            window->selection()->SelectSlide(slide(2), 1);
        if (situation == In::Shape)
            selectShapes({ thing(0) }, true);
        if (situation == In::SeveralShapes)
            selectShapes({ thing(0), thing(3), thing(5) }, true);
        if (situation == In::Diagram)
            selectShapes({ thing(4) }, true);
        // The child is selected inside the group without selecting the group first. If the diagram
        // has fewer than two children, nothing is selected and the situation is the same as
        // NoSelection.
        if (auto *diagram = situation == In::DiagramPoint ? dynamic_cast<drawing::GroupShape *>(thing(4)) : nullptr; diagram && diagram->childCount() > 1)
            selectShapes({ diagram->childAt(1) }, true);
        if (situation == In::Series) {
            // The chart has to be selected first, as charts::active() is asked for the one that is
            // being worked on. If there is none, the chart as a whole stays the selection.
            selectShapes({ thing(2) }, true);
            if (charts::active()) // people may have hidden it
                charts::active()->selectElement({ chart::Part::Series, 0 });
        }
        if (situation == In::Equation) {
            selectShapes({ thing(5) }, true);
            // CmdEditText comes first so that the text is being edited when CmdSelectAll runs; in
            // the other order it would meet a selected shape and not its words. In::Text below
            // does the same.
            runCommand(CommandCall::here(CmdEditText));
            runCommand(CommandCall::here(CmdSelectAll));
        }
        if (situation == In::Chart)
            selectShapes({ thing(2) }, true);
        // Rows and columns 0 to 2 are the whole of the 3 by 3 table from makeDeck().
        if (situation == In::Cells)
            selectCells(dynamic_cast<objtable::TableGraphic *>(thing(1)->getGraphicData()), { 0, 2, 0, 2 });
        if (situation == In::Text) {
            selectShapes({ thing(0) }, true);
            runCommand(CommandCall::here(CmdEditText));
            runCommand(CommandCall::here(CmdSelectAll));
        }
    }
    using Parts = std::map<QString, uint32_t>;
    /// The parts of its file, by what they hold.
    Parts file()
    {
        if (!deck)
            return {};
        // Each call writes over the same copy.pptx and leaves it there; canBeTakenBackInAnyOrder
        // reads it a second time after calling this. The deck keeps its own file, as writeCopy()
        // goes elsewhere.
        const QString path = program->file("copy.pptx");
        deck->writeCopy(path, FormatPptx);
        Parts parts;
        const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(path));
        // The checksums stand in the directory of the archive, so parts can be compared without
        // unpacking them. That matters here, as this runs after every command that made a step.
        for (const opc::ZipEntry &entry : archive->entries()) {
            if (!entry.name.startsWith(QLatin1String("docProps/"))) // when it was written
                parts[entry.name] = entry.checksum;
            // What people look at has no steps, and is told only where it isn't the usual.
            static const QRegularExpression view(QStringLiteral("<[^<>]*viewProps[^<>]*>| Id=\"[^\"]*\""));
            // These two list the other parts, so they change when viewProps.xml comes or goes, and
            // the numbers in the relationship ids may shift with it. The entry and the ids are cut
            // out before hashing, and the hash replaces the checksum from the archive.
            if (entry.name == QLatin1String("[Content_Types].xml") || entry.name == QLatin1String("ppt/_rels/presentation.xml.rels"))
                parts[entry.name] = qHash(QString::fromUtf8(archive->read(entry, 1 << 20)).remove(view));
        }
        parts.erase(QStringLiteral("ppt/viewProps.xml"));
        return parts;
    }
    static std::string changedParts(const Parts &before, const Parts &after)
    {
        // The first loop finds parts that changed or went, the second those that are new. With a:1
        // b:2 before and b:3 c:4 after, the result is "a b c". An empty string means that both
        // files hold the same, which is what the tests expect.
        QStringList names;
        for (const auto &[name, checksum] : before) {
            if (!after.count(name) || after.at(name) != checksum)
                names.append(name);
        }
        for (const auto &[name, checksum] : after) {
            if (!before.count(name))
                names.append(name);
        }
        return names.join(QLatin1Char(' ')).toStdString();
    }
    /// All that a command may change, as far as it can be seen.
    QVariantList trace(uint32_t command)
    {
        KVApplication *application = program->application;
        // The state of the command itself comes first, as a button that is now ticked or shows
        // another value counts as an effect. The rest is a flat list that is compared as a whole,
        // so a longer or shorter selection makes a difference too.
        const CommandState state = stateOf(CommandCall::here(command));
        QVariantList all { state.checked, state.value, state.text, state.caption, application->presentations()->GetCount(),
            application->appWindows()->GetCount(), application->slideShowWindows()->GetCount(), int(window->windowState()),
            quintptr(zav_io::ClipboardManager::Instance()->getClipboard()->getData()), quintptr(QApplication::focusWidget()) };
        // Changed settings may still be in memory. They are written out first, so that reading the
        // file shows them.
        KSettingsStore::user().flush();
        QFile settings(program->file("settings"));
        settings.open(QFile::ReadOnly);
        all << settings.readAll();
        for (const QMdiSubWindow *frame : window->getMdiArea()->subWindowList())
            all << frame->geometry();
        for (const QWidget *pane : window->findChildren<KTaskPaneDock *>())
            all << pane->isVisible() << pane->windowTitle();
        for (const QWidget *other : QApplication::topLevelWidgets())
            all << other->isVisible();
        // The id of a tool has its kind in the upper 16 bits and its number in the lower ones. The
        // first 16 numbers of both kinds are asked; those that don't exist count as inactive, so
        // the length of the list stays the same.
        for (uint32_t kind : { SharePainters, ShareDrawingTools }) {
            for (uint32_t tool = kind << 16; tool < (kind << 16) + 16; ++tool) {
                const IFilterShareInfo *info = application->getGlobalFilterMgr()->getShareInfo(tool);
                all << (info && info->isActive());
            }
        }
        KVDocumentWindow *shown = view();
        KVPane *pane = shown ? shown->activePane() : nullptr;
        // What follows belongs to a deck and its window. Without them the list ends here, and is
        // shorter than one taken with an open deck.
        if (!pane)
            return all;
        int32_t type = 0;
        float zoom = 0;
        shown->get_ViewType(&type);
        static_cast<KVPane *>(shown->GetActiveViewPage()->GetMainView())->GetZoom(&zoom);
        // Pointers stand in the list as plain numbers: they are compared to notice that the edited
        // object is another one, and are never followed from there.
        all << deck->changeCount() << type << int(pane->GetKind()) << zoom << ViewOptions::get().showGuides
            << quintptr(pane->GetUilControl()->GetLocalUil()) << quintptr(selection::editedText());
        for (const KGuideLine &guide : KVynGuideLines::of(deck->coreDocument())->guides())
            all << guide.position;
        for (const ISlide *slide : shown->selection()->GetSelectedSlides())
            all << quintptr(slide);
        for (int section = 1; section <= 2; ++section)
            all << bool(shown->IsSectionExpanded(section));
        for (const IMasterBase *master : shown->selection()->GetSelectedMasters())
            all << quintptr(master);
        for (const drawing::AbstractShape *shape : selection::shapes())
            all << shape->id();
        if (objtable::VynObjTableControl *table = tables::active()) {
            const KObjTableCellRange cells = table->selectedCells();
            all << QRect(QPoint(cells.firstCol, cells.firstRow), QPoint(cells.endCol, cells.endRow));
        }
        return all;
    }
    void closeAll()
    {
        // tidy() spares deck and first when it closes presentations. With both null it closes
        // every one.
        deck = first = nullptr;
        tidy();
    }
    /// Ends what the command began.
    void tidy()
    {
        // Called after each command and before its steps are undone. What is still going on, such
        // as a show, a recording or a drawing tool, would otherwise take part in the next command
        // and in its trace.
        if (deck)
            deck->ExitSlideShow();
        if (IKMacroEngine *engine = KMacroStore::instance().knownEngine(); engine && engine->isRecording())
            engine->stopRecording(QStringLiteral("Left"));
        program->application->getGlobalFilterMgr()->deActive(SharePainters);
        program->application->getGlobalFilterMgr()->deActive(ShareDrawingTools);
        KVPresentations *open = program->application->presentations();
        // Backwards, because closing takes a presentation out of this collection; going forwards
        // would skip the one that moves up into its place.
        for (int i = int(open->GetCount()) - 1; i >= 0; --i) {
            if (open->presentationAt(uint32_t(i)) != deck && open->presentationAt(uint32_t(i)) != first)
                open->presentationAt(uint32_t(i))->Close(VARIANT_FALSE);
        }
        for (KTaskPaneDock *pane : window->findChildren<KTaskPaneDock *>())
            pane->close();
        for (QWidget *other : QApplication::topLevelWidgets()) {
            if (other != window && other->isVisible())
                other->close();
        }
        for (QMdiSubWindow *frame : window->getMdiArea()->subWindowList())
            frame->showMaximized();
        window->activateWindow();
        // processEvents() doesn't by itself deliver what deleteLater() has put off, so those
        // events are sent by name first. Otherwise closed windows would pile up and still be found
        // by the next trace().
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    }

    int opened = 0; ///< dialogs, so far
    int copies = 0; ///< of decks of others
    QTimer patience; ///< ends those that don't ask for the test's answer
    // The tests put three of these in line before a command and clear the line after it, so that
    // an answer nobody used isn't left for the next command. Rejecting means that a dialog changes
    // nothing by its OK, while opened tells that the command did ask something.
    const KDialogScript close = [this](QDialog *dialog) {
        ++opened;
        dialog->reject();
    };
    KVPresentation *deck = nullptr;
    static constexpr int Things = 6;
    // Filled by makeDeck() and, for copies, by KeptCommands::nextSlide(). With a deck from
    // openCopy() they hold nothing of use, and thing() must not be asked.
    unsigned things[Things];
};

}

// Takes as long as many others together: a test program of its own runs it beside them.
TEST_F(EveryCommand, DISABLED_doesItsWorkOrIsOff)
{
    makeDeck();
    trace(0); // guides are made when somebody asks for them
    const std::vector<KGuideLine> guides = KVynGuideLines::of(deck->coreDocument())->guides();
    // Starts with those that are left out on purpose, so that they don't turn up among the untried
    // at the end.
    QSet<uint32_t> tried = kLeft;
    for (const In situation : { In::NoSelection, In::Text, In::Shape, In::Cells, In::Chart, In::SeveralShapes, In::Diagram, In::DiagramPoint, In::Series,
             In::Equation, In::Master, In::SeveralSlides, In::Section, In::Outline, In::Notes, In::NothingOpen }) {
        // Nothing opens a deck again after this, so NothingOpen has to be the last situation of
        // the list. In it every check that needs undoing is skipped.
        if (situation == In::NothingOpen)
            closeAll();
        goTo(situation);
        // Taken once for each situation and compared after every undone command. If one command
        // can't be undone, later ones that make steps may be reported for the same part too; the
        // first report is the one to look at.
        const auto before = file();
        for (const CommandInfo &info : allCommands()) {
            goTo(situation);
            const CommandState state = stateOf(CommandCall::here(info.id));
            if (!state.known || !state.enabled || kLeft.contains(info.id))
                continue;
            tried.insert(info.id);
            const QByteArray where = QByteArray(info.name) + ", " + kNames[int(situation)];
            const int steps = stepCount();
            const QVariantList was = trace(info.id);
            opened = 0;
            const QVariant answer = QVariant::fromValue(close);
            prepareTestAnswers({ answer, answer, answer });
            const HRESULT result = runCommand(CommandCall::here(info.id));
            prepareTestAnswers({});
            const bool isNewObject = situation == In::Diagram || situation == In::DiagramPoint || situation == In::Series;
            // An outline without words has nothing to format.
            const bool claimsWork = result == S_OK && !opened && situation != In::Outline && !kMayChangeNothing.contains(info.id)
                && !(isNewObject && kSoInNewObjects.contains(info.id));
            // The second trace has to come before tidy(): an opened pane, a started show or a
            // picked tool may be all that the command did, and tidy() takes them away again.
            EXPECT_FALSE(claimsWork && was == trace(info.id)) << "did nothing: " << where.constData();
            tidy();
            if (!deck)
                continue;
            KVynGuideLines::of(deck->coreDocument())->SetGuides(guides); // how people look at slides has no steps
            // One command may make several steps, so the difference is undone and not just one. If
            // 4 steps were there and now 6 are, both names are checked and both steps taken back.
            if (const int made = stepCount() - steps) {
                EXPECT_EQ("", stepsForScripts(made)) << "people read this: " << where.constData();
                EXPECT_EQ(S_OK, deck->Undo(made)) << where.constData();
                EXPECT_EQ("", changedParts(before, file())) << "can't be undone: " << where.constData();
            }
        }
    }
    // Whoever is off everywhere was never tried: a situation for him is missing. Make it less.
    constexpr int MostUntried = 180;
    QStringList untried;
    for (const CommandInfo &info : allCommands()) {
        if (info.handler && !tried.contains(info.id))
            untried.append(QLatin1String(info.name));
    }
    EXPECT_LE(untried.size(), MostUntried) << "off in every situation: " << untried.join(QLatin1Char(' ')).toStdString();
}

namespace {

/// The same number for whatever a command wants to know; nobody has a text.
struct AnyNumber : zbase::KFakeUnknown<IDataPump> {
    explicit AnyNumber(int number)
        : number(number)
    {
    }
    // The upper 16 bits of the code tell what kind of thing is wanted. The four kinds of values
    // get the number; anything else, and a missing place for the answer, gets E_FAIL. wasAsked is
    // set on success alone, so that press() knows whether another number could make a difference.
    HRESULT Get(const GUID *, ULONG code, void *, void *out) override
    {
        const ULONG kind = code >> 16;
        if (!out || (kind != StateValue && kind != StateIndex && kind != StateChecked && kind != StateArgument))
            return E_FAIL;
        *static_cast<ZVALUE *>(out) = number;
        wasAsked = true;
        return S_OK;
    }
    const int number;
    bool wasAsked = false;
};

}

// Scripts and add-ons hand over whatever they like.
TEST_F(EveryCommand, DISABLED_survivesAnyNumber)
{
    makeDeck();
    for (const CommandInfo &info : allCommands()) {
        // The lowest int has no positive counterpart, so code that negates it overflows. 0x1000C
        // is 65548, far beyond the length of any list here, and becomes 12 when cut to 16 bits.
        for (const int number : { 0x1000C, std::numeric_limits<int>::min() }) {
            goTo(In::SeveralSlides);
            const CommandState state = stateOf(CommandCall::here(info.id));
            // Leaves the loop over the numbers: being off doesn't depend on the number, so the
            // second one has no better chance.
            if (!state.known || !state.enabled || kLeft.contains(info.id))
                break;
            SCOPED_TRACE(info.name);
            const int steps = stepCount();
            AnyNumber arguments(number);
            opened = 0;
            const QVariant answer = QVariant::fromValue(close);
            prepareTestAnswers({ answer, answer, answer });
            // The result is ignored on purpose. Refusing a number is as good as using it; what
            // counts is that the program goes on and that any steps made can be undone.
            runCommand(CommandCall::here(info.id, &arguments));
            prepareTestAnswers({});
            const bool asked = opened;
            tidy();
            if (const int made = stepCount() - steps) {
                EXPECT_EQ(S_OK, deck->Undo(made));
            }
            if (asked)
                break; // a dialog needs no number
        }
    }
}

namespace {

/// Nothing of the slides before them remains as it was.
const QSet<uint32_t> kChangeAll { CmdDeleteSlide, CmdChangeSlideAspectRatio };

/// Entries of galleries, sizes and colours.
constexpr int kNumbers[] = { 1, 2, 5, 12, 300 };
/// Our numbers are none that anybody could write.
const QSet<uint32_t> kTakeCharacters { CmdEquationInsertGallery, CmdEquationInsertEquation, CmdEquationInsertSymbol };

// Collects the work of many commands in one deck and then checks them together. Slide 0 is the
// pattern; nextSlide() puts a copy of it at index 1 and pushes the earlier ones back, goTo() and
// press() work on that copy, and made remembers which command it belongs to. check() saves,
// reloads, duplicates and pastes every slide, compares the pictures and closes the deck.
struct KeptCommands : EveryCommand {
    /// The first slide stays as it was; each command works on a copy of it, which becomes the second.
    void prepare()
    {
        makeDeck();
        // Changes are noticed by the length of the history. In a full history a new step pushes
        // out the oldest one and the length stays, so a command would seem to have done nothing,
        // and undoing by the difference would go wrong.
        deck->undo().SetUndoLimit(1 << 20);
        ISlide *model = slide(1);
        VynShapeTree *tree = model->getShapeTree();
        for (int i = 0; i < Things; ++i) {
            // Looks for the index of each thing among the children of the slide. The loop has no
            // other end, so the shape must be there, as it is right after makeDeck().
            for (places[i] = 0; tree->childAt(places[i])->id() != things[i];)
                ++places[i];
        }
        {
            KTransToolGuard step(deck->GetTextTransactionTool(), u"move");
            // The slide with the things goes to the front, where it is the pattern for the copies.
            // It is still the same object, which the check below makes sure of.
            EXPECT_EQ(S_OK, deck->coreDocument()->slides()->move(1, 0));
            step.done = true;
        }
        EXPECT_EQ(model, slide(0));
        // The keys are pointers to slides of the deck before, which mean nothing in this one.
        made.clear();
    }
    tv_stdptr<ISlide> copyOf(ISlide *page, int index)
    {
        // Copying is one step of its own, so callers take the slide back with Undo(1). done is set
        // only if the copy succeeded; callers have to check the result for null.
        KTransToolGuard step(deck->GetTextTransactionTool(), u"copy");
        tv_stdptr<ISlide> copy;
        step.done = SUCCEEDED(::duplicateSlide(page, index, copy.put()));
        return copy;
    }
    bool nextSlide()
    {
        const tv_stdptr<ISlide> copy = slide(0) ? copyOf(slide(0), 1) : nullptr;
        if (!copy)
            return false;
        VynShapeTree *tree = copy->getShapeTree();
        for (int i = 0; i < Things; ++i) {
            // A copy has the shapes in the same order but not necessarily with the same ids, so
            // the ids are read anew from the remembered places. After that thing() and goTo() of
            // the base class work on the copy as they did on the original. Too few shapes mean
            // that a command has damaged the pattern.
            if (places[i] >= tree->childCount())
                return false;
            things[i] = tree->childAt(places[i])->id();
        }
        return slide(1) == copy.get();
    }
    void showSlide(ISlide *page)
    {
        view()->Activate();
        view()->showViewType(ViewType::Normal);
        view()->selection()->SelectSlide(page, 0);
        view()->GetPaneByKind(SlideView)->ActivatePane();
    }
    /// What the command stands on is selected. False without a change.
    bool press(const CommandInfo &info, int number, bool *takesNumbers)
    {
        // takesNumbers is written only if the command runs, so callers set it to false before. It
        // becomes true if the number was fetched and no dialog came up, as a dialog takes its
        // values from people. tidy() runs before the steps are counted, so that a step made while
        // ending something still belongs to this command.
        const CommandState state = stateOf(CommandCall::here(info.id));
        const int steps = stepCount();
        AnyNumber arguments(number);
        if (!state.known || !state.enabled)
            return false;
        opened = 0;
        const QVariant answer = QVariant::fromValue(close);
        prepareTestAnswers({ answer, answer, answer });
        runCommand(CommandCall::here(info.id, &arguments));
        prepareTestAnswers({});
        tidy();
        *takesNumbers = arguments.wasAsked && !opened;
        return stepCount() != steps;
    }
    static bool isMeant(const CommandInfo &info)
    {
        // VYN_KEPT_ONLY holds names of commands with commas between them, for trying a few alone.
        // Unset or empty it lets all pass. It is read once for the whole run.
        static const QStringList only = qEnvironmentVariable("VYN_KEPT_ONLY").split(QLatin1Char(','), Qt::SkipEmptyParts);
        return info.handler && !kLeft.contains(info.id) && !kGoOn.contains(info.id) && !kTakeCharacters.contains(info.id)
            && (only.isEmpty() || only.contains(QLatin1String(info.name)));
    }
    std::vector<QImage> pictures(KVPresentation *of)
    {
        std::vector<QImage> painted;
        for (int i = 0; ISlide *page = of ? of->coreDocument()->slides()->item(i) : nullptr; ++i)
            painted.push_back(paintSlide(page, { 640, 480 }).convertToFormat(QImage::Format_RGB32));
        return painted;
    }
    static int difference(const QImage &a, const QImage &b)
    {
        // The most that a colour channel may differ: 100 and 148 are alike, 100 and 149 aren't.
        // Smoothed edges and rounded colours stay below this.
        constexpr int Seen = 48;
        // Pictures of different sizes can't be compared point by point; the largest int is above
        // any allowed number, so they always fail.
        if (a.size() != b.size())
            return std::numeric_limits<int>::max();
        const auto areAlike = [](QRgb first, QRgb second) {
            return std::abs(qRed(first) - qRed(second)) <= Seen && std::abs(qGreen(first) - qGreen(second)) <= Seen && std::abs(qBlue(first) - qBlue(second)) <= Seen;
        };
        int count = 0;
        // The outermost pixels are left out, so that the look at the neighbours never leaves the
        // picture.
        for (int y = 1; y < a.height() - 1; ++y) {
            for (int x = 1; x < a.width() - 1; ++x) {
                bool isThere = areAlike(a.pixel(x, y), b.pixel(x, y)); // or beside: places are rounded
                // Goes through the 3 by 3 field around the point: 0 is up and left, 4 the point
                // itself, 8 down and right. It is a pixel of a that is searched in b, so a has to
                // be the picture of how it should be.
                for (int beside = 0; !isThere && beside < 9; ++beside)
                    isThere = areAlike(a.pixel(x, y), b.pixel(x - 1 + beside % 3, y - 1 + beside / 3));
                count += !isThere;
            }
        }
        return count;
    }
    void compare(const std::vector<QImage> &before, const std::vector<QImage> &after, const char *what, int allowed)
    {
        static const QString folder = qEnvironmentVariable("VYN_KEPT_PICTURES");
        EXPECT_EQ(before.size(), after.size()) << what;
        for (size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
            const int differs = difference(before[i], after[i]);
            if (differs <= allowed)
                continue;
            // Finds the command by the slide that is at this index now. So deck must still be
            // open, and its slides in the order in which the pictures were taken; check() undoes
            // its own copies before it comes here.
            const QString name = made.value(slide(int(i)), QStringLiteral("untouched"));
            ADD_FAILURE() << what << ", " << differs << ": " << name.toStdString();
            // With VYN_KEPT_PICTURES set, each failure is saved with the picture before at the
            // left and the one after at the right. Slashes in the name would be taken for folders
            // and are replaced.
            if (!folder.isEmpty()) {
                QImage both(before[i].width() * 2, before[i].height(), QImage::Format_RGB32);
                QPainter painter(&both);
                painter.drawImage(0, 0, before[i]);
                painter.drawImage(before[i].width(), 0, after[i]);
                both.save(folder + QLatin1Char('/') + QLatin1String(what) + QLatin1Char(' ') + QString(name).replace(QLatin1Char('/'), QLatin1Char('_')) + QStringLiteral(".png"));
            }
        }
    }
    void check()
    {
        constexpr int Unseen = 120; // pixels: thin lines are rounded, and copies have another slide number
        const std::vector<QImage> before = pictures(deck);
        // Each format has its own allowance of pixels: 120 for pptx, 1500 for ppt.
        for (const auto &[format, name, allowed] : { std::tuple(FormatPptx, "kept.pptx", Unseen), std::tuple(FormatPpt, "kept.ppt", 1500) }) {
            const QString folder = qEnvironmentVariable("VYN_KEPT_PICTURES");
            // In a folder for people the counter keeps the files of all batches: "1 kept.pptx", "2
            // kept.ppt", then "3 kept.pptx" for the next batch. Otherwise the files of the test's
            // own folder are written over.
            const QString path = folder.isEmpty() ? program->file(name) : QStringLiteral("%1/%2 %3").arg(folder).arg(++checks).arg(QLatin1String(name));
            EXPECT_EQ(S_OK, deck->writeCopy(path, format));
            KVPresentation *again = program->open(path);
            ASSERT_TRUE(again) << name;
            compare(before, pictures(again), name, allowed);
            again->Close(VARIANT_FALSE);
        }
        std::vector<QImage> copies;
        for (int i = 0; ISlide *page = slide(i); ++i) {
            const tv_stdptr<ISlide> copy = copyOf(page, i + 1);
            copies.push_back(paintSlide(copy.get(), { 640, 480 }).convertToFormat(QImage::Format_RGB32));
            // Takes the copy away before the next round, so that slide(i) still means the slide
            // whose picture is before[i].
            deck->Undo(1);
        }
        compare(before, copies, "duplicate", Unseen);

        // Shapes on another slide of the same layout look as before.
        std::vector<QImage> pasted;
        for (int i = 0; ISlide *page = slide(i); ++i) {
            const int steps = stepCount();
            VynShapeTree *tree = page->getShapeTree();
            QList<drawing::AbstractShape *> all;
            for (int n = 0; n < tree->childCount(); ++n)
                all.append(tree->childAt(n));
            // The target is a copy of the same page whose shapes are removed, so layout and
            // background are equal and any difference comes from copying and pasting the shapes.
            const tv_stdptr<ISlide> other = copyOf(page, i + 1);
            {
                KTransToolGuard step(deck->GetTextTransactionTool(), u"clear");
                while (other->getShapeTree()->childCount())
                    other->getShapeTree()->removeChild(other->getShapeTree()->childAt(0));
                step.done = true;
            }
            showSlide(page);
            selectShapes(all, true);
            // A page without shapes has nothing to copy; its cleared copy is painted as it is and
            // should look the same anyway.
            if (!all.isEmpty() && runCommand(CommandCall::here(CmdCopy)) == S_OK) {
                showSlide(other.get());
                runCommand(CommandCall::here(CmdPaste));
            }
            pasted.push_back(paintSlide(other.get(), { 640, 480 }).convertToFormat(QImage::Format_RGB32));
            // Copying the page, clearing it and pasting are several steps, and pasting may not
            // have happened, so the number is counted and not assumed.
            deck->Undo(stepCount() - steps);
        }
        compare(before, pasted, "paste", Unseen);
        // Only now, as compare() still asked this deck for the names. With deck null, the next
        // round of the test makes or opens a new one.
        deck->Close(VARIANT_FALSE);
        deck = nullptr;
        tidy();
    }

    int places[Things], checks = 0;
    QHash<ISlide *, QString> made; ///< by which command
};

}

// What a command made is still there in the file, in a copy, and everywhere else.
TEST_F(KeptCommands, DISABLED_lasts)
{
    // Saving, reloading and painting is slow, so it is done for up to 60 changed slides together.
    // After a batch check() has closed the deck, and prepare() makes a fresh one for the next
    // number.
    constexpr int Batch = 60;
    for (const In situation : { In::NoSelection, In::Text, In::Shape, In::Cells, In::Chart, In::SeveralShapes, In::Diagram, In::DiagramPoint, In::Series,
             In::Equation }) {
        for (const CommandInfo &info : allCommands()) {
            if (!isMeant(info))
                continue;
            for (const int number : kNumbers) {
                if (!deck)
                    prepare();
                if (!nextSlide()) {
                    ADD_FAILURE() << "no copy before " << info.name;
                    deck->Close(VARIANT_FALSE);
                    deck = nullptr;
                    break;
                }
                goTo(situation);
                bool takesNumbers = false;
                if (!press(info, number, &takesNumbers)) {
                    // Without a change the last step is the copy from nextSlide(), which is taken
                    // back. Further numbers aren't tried for this command in this situation.
                    deck->Undo(1);
                    break;
                }
                made.insert(slide(1), QStringLiteral("%1 %2, %3").arg(QLatin1String(info.name)).arg(number).arg(QLatin1String(kNames[int(situation)])));
                if (made.size() >= Batch)
                    check();
                if (!takesNumbers)
                    break;
            }
        }
        if (deck)
            check();
    }
}

// The same for what others made: any command on any of their shapes.
TEST_F(KeptCommands, DISABLED_lastsInDecksOfOthers)
{
    constexpr int Tries = 40;
    // Without the variable the seed is 0, so a run repeats itself unless another seed is given.
    std::mt19937 random { unsigned(qEnvironmentVariableIntValue("VYN_CHANCE_SEED")) };
    // below must be above 0, as it divides. The calls below make sure of it: count is checked by
    // the loop, and a page without shapes gets place -1 without asking.
    const auto number = [&random](int below) { return int(random() % unsigned(below)); };
    const QStringList decks = qEnvironmentVariable("VYN_CHANCE_DECK").split(QLatin1Char(':'), Qt::SkipEmptyParts);
    if (decks.isEmpty())
        GTEST_SKIP() << "VYN_CHANCE_DECK names no deck";
    std::vector<CommandInfo> commands;
    for (const CommandInfo &info : allCommands()) {
        if (isMeant(info) && !kChangeAll.contains(info.id))
            commands.push_back(info);
    }
    for (const QString &path : decks) {
        SCOPED_TRACE(path.toStdString());
        deck = openCopy(path);
        if (!deck)
            continue;
        made.clear();
        deck->undo().SetUndoLimit(1 << 20);
        int count = 0;
        deck->coreDocument()->slides()->getCount(&count);
        for (int tries = 0; count && tries < Tries; ++tries) {
            // Changed copies are kept behind the slides of the deck, one for each entry of made.
            // With 10 slides and 3 kept copies the next one belongs at index 13; if it isn't
            // there, the positions can't be relied on and this deck is left.
            const int last = count + made.size();
            const tv_stdptr<ISlide> copy = copyOf(slide(number(count)), last);
            if (!copy || slide(last) != copy.get())
                break;
            VynShapeTree *tree = copy->getShapeTree();
            const int steps = stepCount(), place = tree->childCount() ? number(tree->childCount()) : -1;
            QStringList done { QStringLiteral("shape %1").arg(place) };
            // The list begins with the shape, so it is full after three commands that changed
            // something. Many random commands are off or do nothing, hence up to 100 attempts.
            for (int several = 0; several < 100 && done.size() < 4; ++several) {
                const CommandInfo &info = commands[size_t(number(int(commands.size())))];
                const int argument = kNumbers[number(int(std::size(kNumbers)))];
                bool takesNumbers = false;
                showSlide(copy.get());
                // Asked each time, as a command before may have deleted or grouped shapes.
                if (place >= 0 && place < tree->childCount())
                    selectShapes({ tree->childAt(place) }, true);
                if (press(info, argument, &takesNumbers))
                    done += QStringLiteral("%1 %2").arg(QLatin1String(info.name)).arg(argument);
                // The copy has to stay the last slide. A command that moved it, or added one
                // behind it, would spoil the indices of all later tries.
                if (slide(last) != copy.get() || slide(last + 1))
                    break;
            }
            // steps was counted after the copy was made, so one more is undone to remove the copy
            // too: with 5 steps then and 8 now, that is 4. If nothing changed, it is just the
            // copy.
            if (slide(last) != copy.get() || slide(last + 1) || stepCount() == steps)
                deck->Undo(stepCount() - steps + 1);
            else
                made.insert(copy.get(), done.join(QLatin1Char(' ')));
        }
        check();
    }
}

namespace {

/// Milliseconds that this thread works, whatever else the machine does.
double threadTime()
{
    // Time in which this thread waits or others run isn't counted. Work that a command gives to
    // other threads isn't either.
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1000 + double(now.tv_nsec) / 1e6;
}

/// The more shapes meet, the more pieces there are.
const QSet<uint32_t> kCutShapes { CmdUniteShapes, CmdIntersectShapes, CmdSubtractShapes, CmdFragmentShapes, CmdHollowShapes };

}

// Work for four times the shapes grows four times, not sixteen.
TEST_F(EveryCommand, DISABLED_worksInProportion)
{
    constexpr int Few = 500, Many = 4 * Few;
    // Four times the shapes should take about four times as long, and sixteen times if each shape
    // looks at each other; 10 lies between. Commands that take up to a second with many shapes are
    // left alone: 90 ms growing to 950 passes, 150 growing to 1600 fails.
    constexpr double Noticed = 1000, MostGrowth = 10; // a busy machine measures badly
    std::map<uint32_t, double> times[2];
    for (const bool isMany : { false, true }) {
        deck = program->addPresentation();
        tv_stdptr<vynoldapi::Shapes> shapes;
        createShapes(deck, slide(0)->getShapeTree(), shapes.put());
        // Fifty in a row, 14 by 12 apart and 12 by 10 in size, so they never touch. Number 51
        // stands at 14, 12.
        for (int i = 0; i < (isMany ? Many : Few); ++i)
            shapes->AddShape(oldapi::ZavAutoShapeType(1), float(i % 50 * 14), float(i / 50 * 12), 12, 10, tv_stdptr<vynoldapi::Shape>().put());
        for (const CommandInfo &info : allCommands()) {
            view()->Activate();
            view()->GetPaneByKind(SlideView)->ActivatePane();
            // Gathered anew for each command, since undoing the last one may have brought shapes
            // back as other objects.
            QList<drawing::AbstractShape *> all;
            for (int i = 0; i < slide(0)->getShapeTree()->childCount(); ++i)
                all.append(slide(0)->getShapeTree()->childAt(i));
            selectShapes(all, true);
            const CommandState state = stateOf(CommandCall::here(info.id));
            if (!state.known || !state.enabled || kLeft.contains(info.id) || kGoOn.contains(info.id) || kCutShapes.contains(info.id))
                continue;
            const int steps = stepCount();
            const QVariant answer = QVariant::fromValue(close);
            prepareTestAnswers({ answer, answer, answer });
            QCoreApplication::processEvents(); // or a dialog would pay for what still waits
            const double begin = threadTime();
            runCommand(CommandCall::here(info.id));
            times[isMany][info.id] = threadTime() - begin;
            prepareTestAnswers({});
            tidy();
            // Outside the measured time, and needed so that the next command meets the same number
            // of shapes.
            if (const int made = stepCount() - steps)
                deck->Undo(made);
        }
    }
    for (const CommandInfo &info : allCommands()) {
        // A command that was off in one of the runs has no time there and gets 0. few > 0 leaves
        // out those that were off with few shapes, as there is nothing to compare with.
        const double few = times[0][info.id], many = times[1][info.id];
        EXPECT_FALSE(few > 0 && many > Noticed && many > few * MostGrowth) << info.name << ": " << few << " ms, " << many << " ms";
    }
}

// Nobody works in the order that we think of. Commands, clicks, drags and keys as chance has it: what undoing leaves is the
// deck of the beginning, and redoing leads to that of the end.
TEST_F(EveryCommand, canBeTakenBackInAnyOrder)
{
    // Takes the usual value only if the variable isn't set; one set to 0 counts as 0.
    const auto wish = [](const char *name, int usual) { return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual; };
    const int patience = wish("VYN_CHANCE_SECONDS", 4), seed = wish("VYN_CHANCE_SEED", 1);
    std::mt19937 random { unsigned(seed) };
    const auto number = [&random](int below) { return int(random() % unsigned(below)); };
    const QString strange = qEnvironmentVariable("VYN_CHANCE_DECK");
    if (strange.isEmpty()) {
        makeDeck();
    } else {
        deck = openCopy(strange);
        if (!deck)
            GTEST_SKIP() << "this deck can't be opened";
    }
    int slides = 0;
    deck->coreDocument()->slides()->getCount(&slides);
    // goTo() works on slide(1), and for several slides on slide(2) as well.
    if (slides < 3)
        GTEST_SKIP() << "this deck has too few slides";
    trace(0);
    const std::vector<KGuideLine> guides = KVynGuideLines::of(deck->coreDocument())->guides();
    const QString kept = qEnvironmentVariable("VYN_CHANCE_FILES");
    int keptCount = 0;
    const auto fileNow = [&] {
        KVynGuideLines::of(deck->coreDocument())->SetGuides(guides);
        Parts parts = file();
        // Numbered in the order of the calls below: 1 is the beginning, 2 the end, 3 after undoing
        // all, 4 after redoing all. Comparing 1 with 3 and 2 with 4 shows what a failure is about.
        if (!kept.isEmpty())
            QFile::copy(program->file("copy.pptx"), QStringLiteral("%1/%2.pptx").arg(kept).arg(++keptCount));
        parts.erase(QStringLiteral("ppt/presProps.xml")); // how shows run has no steps either
        // Nor have the time that pages show, and the place to write in that notes get as soon as somebody looks at them.
        static const QRegularExpression passing(QStringLiteral("type=\"datetime((?!</a:fld>).)*|"
                                                               "<p:sp>((?!</p:sp>).)*type=\"body\"((?!</p:sp>).)*<a:lstStyle/><a:p>(<a:endParaRPr[^>]*/>)?</a:p></p:txBody></p:sp>"),
            QRegularExpression::DotMatchesEverythingOption);
        // The copy that file() has just written is read again. Notes, and slides with a field for
        // the time, get a hash of their text without the passing parts; the others keep their
        // checksum.
        const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(program->file("copy.pptx")));
        for (const opc::ZipEntry &entry : archive->entries()) {
            const bool isNotes = entry.name.startsWith(QLatin1String("ppt/notesSlides/notes"));
            const QString text = isNotes || entry.name.startsWith(QLatin1String("ppt/slide")) ? QString::fromUtf8(archive->read(entry, 1 << 24)) : QString();
            if (isNotes || text.contains(QLatin1String("type=\"datetime")))
                parts[entry.name] = qHash(QString(text).remove(passing));
        }
        return parts;
    };
    std::vector<CommandInfo> commands;
    // Undo and redo are in kLeft for the tests that count steps. Here they belong to the mixture,
    // as people go back and then do something else.
    for (const CommandInfo &info : allCommands()) {
        if (!kLeft.contains(info.id) || info.id == CmdUndo || info.id == CmdRedo)
            commands.push_back(info);
    }
    deck->undo().SetUndoLimit(1 << 20);
    // Forgets the steps of making the deck, so that undoing everything ends at the state that
    // begin records and not at an empty deck.
    deck->undo().ResetUndo();
    goTo(In::NoSelection);
    const Parts begin = fileNow();
    QStringList done;
    QElapsedTimer time;
    const int most = wish("VYN_CHANCE_ACTIONS", 1 << 20); // to find the one that did it
    // What needs no hand.
    const auto useKeys = [&] {
        KVPane *pane = view()->activePane();
        // Types one to five letters or presses one key in a fifth of the cases each, and runs a
        // command in the other three fifths. A command that is off leaves no entry in done, so it
        // isn't counted against VYN_CHANCE_ACTIONS.
        switch (number(5)) {
        case 0:
            done += QStringLiteral("type");
            for (int i = number(5); pane && i >= 0; --i)
                pane->OnWideChar(ULONG('a' + number(26)));
            break;
        case 1: {
            constexpr ULONG keys[] = { KeyDelete, KeyEnter, KeyEscape, KeyLeft, KeyRight, KeyUpArrow, KeyDownArrow, KeyHome, KeyEnd };
            const ULONG key = keys[number(int(std::size(keys)))];
            done += QStringLiteral("key %1").arg(key);
            if (pane)
                pane->OnKeyboard(KeyDown, key, number(3) ? ZAV_ShiftState() : ZAV_ShiftState(ShiftKey));
            break;
        }
        default: {
            const CommandInfo &info = commands[size_t(number(int(commands.size())))];
            if (const CommandState state = stateOf(CommandCall::here(info.id)); !state.known || !state.enabled)
                break;
            done += QString::fromLatin1(info.name);
            const QVariant answer = QVariant::fromValue(close);
            prepareTestAnswers({ answer, answer, answer });
            runCommand(CommandCall::here(info.id));
            prepareTestAnswers({});
        }
        }
    };
    for (time.start(); time.elapsed() < patience * 1000 && done.size() < most;) {
        KVPane *pane = view()->activePane();
        // Any event may close or change the pane. The old pointer is compared with the active pane
        // before each one and used only if it is still that; the rest of the gesture is dropped
        // otherwise.
        const auto mouse = [&](uint32_t event, const QPoint &at) {
            if (pane && view()->activePane() == pane)
                pane->OnMouse(int(event & 0xFFFF), int(event >> 16), LeftButton, at.x(), at.y());
        };
        const QPoint from(number(900), number(600)), to = from + QPoint(number(300) - 150, number(300) - 150);
        switch (number(8)) {
        case 0: {
            const In situation = In(number(int(In::NothingOpen)));
            done += QString::fromLatin1(kNames[int(situation)]);
            // Most situations need shapes that only makeDeck() makes, and that chance may have
            // deleted. The three named here do with slides alone, so they are fit for decks of
            // others too.
            if (slide(2) && (situation == In::NoSelection || situation == In::SeveralSlides || situation == In::Master || (strange.isEmpty() && hasAll())))
                goTo(situation);
            break;
        }
        case 1:
            done += QStringLiteral("click %1 %2").arg(from.x()).arg(from.y());
            for (const uint32_t event : { MousePress, MouseRelease, MouseClick })
                mouse(event, from);
            break;
        case 2:
            done += QStringLiteral("drag %1 %2 to %3 %4").arg(from.x()).arg(from.y()).arg(to.x()).arg(to.y());
            // The order is that of a real drag: press, ask whether something can be dragged,
            // start, move halfway, move to the end, release. In one of three drags a key or
            // command comes between the moves, when the dragging is still unfinished.
            mouse(MousePress, from);
            mouse(MouseDragQuery, from);
            mouse(MouseDragStart, from);
            mouse(MouseMove, (from + to) / 2);
            if (number(3) == 0) { // the other hand doesn't wait
                done += QStringLiteral("meanwhile");
                useKeys();
            }
            mouse(MouseMove, to);
            mouse(MouseRelease, to);
            tidy();
            break;
        default:
            useKeys();
            tidy();
        }
        QCoreApplication::processEvents();
    }
    // A failure shows the seed and all that was done, which is what it takes to run the same again
    // and shorten it with VYN_CHANCE_ACTIONS.
    SCOPED_TRACE(testing::Message() << "VYN_CHANCE_SEED=" << seed << ": " << done.join(QStringLiteral(", ")).toStdString());
    view()->showViewType(ViewType::Normal);
    KPresentationUndo &history = deck->undo();
    // Chance may have stopped after some undoing. Redoing what is ahead first leads to the true
    // end, so that steps is the length of the whole history and not of a part.
    history.Redo(0, 1 << 20);
    const Parts end = fileNow();
    const int steps = history.GetUndoCount();
    history.Undo(0, steps);
    EXPECT_EQ("", changedParts(begin, fileNow()));
    history.Redo(0, steps);
    EXPECT_EQ("", changedParts(end, fileNow()));
}

// A tick in a card ended the program, as its rows were made anew below the finger.
TEST_F(EveryCommand, DISABLED_cardsTakeAnyPress)
{
    std::mt19937 random { unsigned(qEnvironmentVariable("VYN_RANDOM_SEED", "1").toUInt()) };
    // A widget may have no width or height; max() keeps the divisor above 0 and gives 0 then.
    const auto number = [&random](int below) { return int(random() % unsigned(std::max(1, below))); };
    const auto press = [&](QWidget *card) {
        const QList<QAbstractScrollArea *> lists = card->findChildren<QAbstractScrollArea *>();
        const QWidgetList parts = card->findChildren<QWidget *>();
        // Half of the presses go to a list if there is one, the others to any part, or to the card
        // itself if it has none. The QPointer becomes null when the widget is deleted, which the
        // press may well cause; it is asked again before the release.
        QPointer<QWidget> pressed = !lists.isEmpty() && number(2) ? lists.at(number(lists.size()))->viewport() : parts.isEmpty() ? card : parts.at(number(parts.size()));
        const QPoint at(number(number(2) ? pressed->width() : 30), number(pressed->height())); // ticks stand at the left
        // Written before the events are sent, so that the last line of the log names the press
        // that ended the program.
        qInfo("press %s %d %d", pressed->metaObject()->className(), at.x(), at.y());
        for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
            QMouseEvent event(type, at, pressed->mapToGlobal(at), Qt::LeftButton, type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
            if (pressed && pressed->isVisible())
                QCoreApplication::sendEvent(pressed, &event);
        }
        QCoreApplication::processEvents();
    };
    QElapsedTimer clock;
    for (clock.start(); clock.elapsed() < 1000 * qEnvironmentVariable("VYN_RANDOM_SECONDS", "60").toInt();) {
        // Presses change the deck for good, so it is replaced once a slide or a thing that goTo()
        // needs is gone.
        if (!deck || !slide(2) || !hasAll()) {
            closeAll();
            makeDeck();
        }
        const In situation = In(number(int(In::NothingOpen)));
        goTo(situation);
        const QVector<KCommand *> all = window->commands()->all();
        KCommand *command = all.at(number(all.size()));
        // The state of a command may be older than the selection that goTo() has just made, so it
        // is brought up to date before being asked.
        command->instantUpdate();
        if (!command->isExtensible() || !command->isEnabled())
            continue;
        qInfo("%s, %s", kNames[int(situation)], qPrintable(command->commandName()));
        const QVariant answer = QVariant::fromValue(close);
        prepareTestAnswers({ answer, answer, answer });
        openCommandPopup(command, window, [] {});
        // The popup is fetched anew for each press, as one press may close it or open another
        // above it. Once none is open the round ends early.
        for (int i = 0; i < 6 && QApplication::activePopupWidget(); ++i)
            press(QApplication::activePopupWidget());
        closePopups();
        prepareTestAnswers({});
        tidy();
        // In one of four rounds one to five steps are undone, so cards also meet decks that have
        // been taken back.
        if (number(4) == 0)
            deck->Undo(1 + number(5));
    }
}
