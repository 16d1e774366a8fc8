/*
 * Checks that recorded input does the same work when it is replayed. One test records synthetic
 * clicks, typed text and a command in one presentation, replays them in another that is seen in a
 * window of a different size, and expects no differences between the two. The other test takes its
 * cases from a folder: each recording is replayed, and the differences between the two
 * presentations must match the text file of the same base name. Input is sent at the level of the
 * window system, so it takes the way that real clicks and keys take through Qt.
 */
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/testsupport/recorder/view_recorder.h"

#include "core/app/view/view.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/text/text_frame.h"
#include "core/layer/command_ids.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/io/compare/comparers.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/ruler/ruler.h"

#include <QDir>
#include <QRegularExpression>
#include <QWindow>

// As the display tells its input: states of buttons are right then, too.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow *window, const QPointF &local, const QPointF &global, Qt::MouseButtons state,
    Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int timestamp);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString &text = QString(), bool repeats = false, ushort count = 1);

namespace {

struct RecorderTest : WindowTest {
    KxView *pane() const
    {
        // Views of several windows can have this name. The one wanted has a pane that belongs to
        // the window a command would get at this moment.
        for (KxView *view : window->findChildren<KxView *>(QStringLiteral("Normal1"))) {
            if (static_cast<KVPane *>(view->coreView())->window() == CommandCall::here(CmdHideSlide).window.get())
                return view;
        }
        return nullptr;
    }
    drawing::AbstractShape *title(KVPresentation *of) const { return of->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0); }
    void click(QWidget *target, const QPoint &point)
    {
        constexpr int Apart = 1000; // milliseconds: no double clicks
        // Press and release share one stamp, and each click comes a second after the one before:
        // 1000, 2000, 3000.
        m_time += Apart;
        // The state tells which buttons are down after the event: the left one for the press, none
        // for the release.
        for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease })
            qt_handleMouseEvent(window->windowHandle(), target->mapTo(window, point), target->mapToGlobal(point),
                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type, Qt::NoModifier, m_time);
        QCoreApplication::processEvents();
    }
    void type(const QString &text) const
    {
        // Qt's codes for letter keys are those of the capitals, so "u" goes out as key 0x55 with
        // the text "u". Presses alone are sent, without releases.
        for (const QChar letter : text)
            qt_handleKeyEvent(window->windowHandle(), QEvent::KeyPress, letter.toUpper().unicode(), Qt::NoModifier, letter);
        QCoreApplication::processEvents();
    }
    QPoint middleOf(drawing::AbstractShape *shape) const
    {
        // From EMU to twips, then from the slide's corner to the pane, then to pixels. The result
        // holds for the present zoom and scroll position, so it has to be asked for right before
        // the click.
        const auto *shown = static_cast<const KVPane *>(pane()->coreView());
        const QPointF twips = shown->pageRect().topLeft() + dynamic_cast<VynIndividualShape *>(shape)->transform2DFetcher()->rect().center() / EmuPerTwip;
        POINT point { int(twips.x()), int(twips.y()) };
        pane()->coreView()->GetViewportService()->LPtoDP(&point, 1);
        return { int(point.x), int(point.y) };
    }

    int m_time = 0;
};

}

TEST_F(RecorderTest, whatPeopleDidIsDoneAgain)
{
    KxVynDgRecordOp &recorder = KxVynDgRecordOp::instance();
    // The click on the ruler further down needs a visible one.
    program->application->settings()->SetValue(Setting::ShowRuler, 1);
    const QString file = program->file("input.xml");
    QString problem;
    ASSERT_TRUE(recorder.start(file, &problem)) << problem.toStdString();
    QCoreApplication::processEvents(); // the slide fits into its pane from then on
    ASSERT_TRUE(pane());
    click(pane(), middleOf(title(second)));
    type(QStringLiteral("Budget <2027>"));
    auto *ruler = pane()->parentWidget()->findChild<KxVynRuler *>(QStringLiteral("Normal_Horz_Ruler"));
    ASSERT_TRUE(ruler && ruler->isVisible());
    KxVynRuler::setNewTabKind(TxTabStops::Right);
    click(ruler, { middleOf(title(second)).x(), ruler->height() / 2 });
    // Set back, so that the replay starts from another kind than the one used for the click. The
    // tab stop comes out equal just when the recording carries its kind.
    KxVynRuler::setNewTabKind(TxTabStops::Left);
    EXPECT_EQ(S_OK, runCommand(CommandCall::here(CmdHideSlide)));
    ASSERT_TRUE(recorder.stop(&problem)) << problem.toStdString();
    // Without this check, two untouched presentations would compare as equal, too, and the test
    // would prove nothing.
    ASSERT_EQ("Budget <2027>", getSlideTitleText(second->coreDocument()->slides()->item(0)).toStdString());

    // The other presentation, seen smaller.
    static_cast<vynoldapi::DocumentWindow *>(first->documentWindows()->activeWindow())->Activate();
    window->resize(900, 600);
    QCoreApplication::processEvents();
    EXPECT_EQ("", recorder.replay(file).toStdString());
    EXPECT_EQ("", differences(first->coreDocument(), second->coreDocument()).toStdString());

    // A file that can't be opened has to be told as a fault, not taken for an empty recording.
    EXPECT_NE("", recorder.replay(program->file("missing.xml")).toStdString());
}

/// Recordings of people at work (vyn --record=FILE), each with the report of what became different in a new presentation.
struct RecordingTest : RecorderTest, testing::WithParamInterface<std::string> {
    /// Beside the sources that this program was built from.
    static QDir folder()
    {
        // Resolved from the running binary, so the working directory doesn't matter. The sources
        // are looked for three levels above its folder.
        const QFileInfo program(QFile::symLinkTarget(QStringLiteral("/proc/self/exe")));
        return program.dir().filePath(QStringLiteral("../../../vyn/testsupport/recordings"));
    }
    /// Places in hundreds of twips: a pixel more or less is no other place.
    static QString roughly(QString report)
    {
        static const QRegularExpression place(QStringLiteral("\\d+\\.\\d+"));
        // "1234.5" becomes "1200" and "1250.0" becomes "1300"; a minus sign is outside of the
        // match and stays. Each replacement takes away a decimal point, so the loop comes to an
        // end.
        for (QRegularExpressionMatch match; (match = place.match(report)).hasMatch();)
            report.replace(match.capturedStart(), match.capturedLength(), QString::number(qRound(match.captured().toDouble() / 100) * 100));
        return report;
    }
    // The folder is read when the program starts, so another recording becomes a test without a
    // change here.
    static std::vector<std::string> all()
    {
        std::vector<std::string> names;
        for (const QFileInfo &file : folder().entryInfoList({ QStringLiteral("*.xml") }))
            names.push_back(file.completeBaseName().toStdString());
        return names;
    }
};

TEST_P(RecordingTest, doesWhatItDidThen)
{
    const QString name = QString::fromStdString(GetParam());
    QFile expected(folder().filePath(name + QLatin1String(".txt")));
    ASSERT_TRUE(expected.open(QFile::ReadOnly));
    EXPECT_EQ("", KxVynDgRecordOp::instance().replay(folder().filePath(name + QLatin1String(".xml"))).toStdString());
    drawing::ShapeTree *page = first->coreDocument()->slides()->item(0)->getShapeTree();
    for (int i = 0; i < page->childCount(); ++i)
        page->childAt(i)->textFrame()->ensureTextStream(); // else the report only says that there is a text now
    EXPECT_EQ(expected.readAll().toStdString(), roughly(differences(first->coreDocument(), second->coreDocument())).toStdString());
}

// The base name of the file becomes the test's name, and GoogleTest takes just letters, digits and
// underscores there.
INSTANTIATE_TEST_SUITE_P(Recordings, RecordingTest, testing::ValuesIn(RecordingTest::all()), [](const auto &test) { return test.param; });
