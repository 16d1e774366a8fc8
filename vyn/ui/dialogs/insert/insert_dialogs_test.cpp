// What people set in the dialogs of the Insert tab is there afterwards, in one step.
#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/color_combo.h"
#include "core/base/link_address.h"
#include "core/base/variant.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "core/store/trans_guard.h"
#include "core/layer/command_ids.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/downloads.h"
#include "core/runtime/server_for_tests.h"
#include "core/text/text_target.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/services/upload.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/print/print_panel.h"
#include "vyn/view/printing/print_agent.h"

#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDir>
#include <QFile>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>
#include <QTreeWidget>

using zbase::tv_stdptr;

namespace {

// Returns the first widget of the class whose label matches once the '&' mnemonics are gone.
// text() hands out a copy, so the label itself stays as it is. isHidden() is asked rather than
// isVisible(): a child on a tab that isn't in front isn't visible but counts as not hidden, so it
// is found too. Line breaks in a label are part of the match. Callers use the result at once, so
// the text must be one that the dialog really has.
template <class Widget> Widget *find(QWidget *in, const QString &text)
{
    for (Widget *widget : in->findChildren<Widget *>()) {
        if (widget->text().remove('&') == text && !widget->isHidden())
            return widget;
    }
    ADD_FAILURE() << "nothing says " << text.toStdString();
    return nullptr;
}

// Common ground of these tests. The tests queue scripts that act on a dialog as a user would, run
// a command that opens it, and then read the result back from the slides, the shapes or the undo
// stack rather than from the dialog.
struct InsertDialogsTest : WindowTest {
    enum { ActionSetting = CmdActionSetting, HeaderFooter = CmdHeaderFooter, Link = CmdInsertHyperlinkAlwaysVisible, RemoveLink = CmdRemoveHyperlink, HyperlinkColor = CmdHyperlinkColor };

    // Queues the script before the command runs, because the dialog opens, is answered and closes
    // while runCommand() is at work. What comes back is the result of the command: the tests
    // expect S_OK after the dialog was accepted and S_FALSE after it was rejected.
    HRESULT run(ULONG command, const KDialogScript &script = {})
    {
        // Without a script the queue stays as the caller left it. That serves commands without a
        // dialog, such as RemoveLink, and tests that queued several answers for nested dialogs
        // themselves.
        if (script)
            prepareTestAnswers({ QVariant::fromValue(script) });
        const auto window = zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow());
        return dynamic_cast<KVDocumentWindow *>(window.get())->runCommand(command);
    }
    // Adds a shape to the slide and leaves it selected, as the link and action commands that
    // follow work on the selection.
    tv_stdptr<vynoldapi::Shape> box()
    {
        tv_stdptr<vynoldapi::Shape> shape;
        const auto shapes = shapesOf(second);
        shapes->AddShape(oldapi::ZavAutoShapeType(1), 100, 100, 100, 50, shape.put());
        shape->Select(KVariant(true));
        return shape;
    }
    // Puts the action, the address and the place within the target into one string, so that a
    // single comparison covers all three. Index 1 is the click and 2 is the mouse over the shape.
    // A shape without any action gives "0  ": the zero, then two blanks around an empty address
    // with an empty place behind it.
    static QString linkOf(vynoldapi::Shape *shape, int which = 1)
    {
        tv_stdptr<vynoldapi::ActionSettings> settings;
        tv_stdptr<vynoldapi::ActionSetting> setting;
        tv_stdptr<vynoldapi::Hyperlink> link;
        int32_t action = 0;
        zbase::tv_bstr address, place;
        shape->get_ActionSettings(settings.put());
        settings->Item(which, setting.put());
        setting->get_Action(&action);
        setting->get_Hyperlink(link.put());
        link->get_Address(address.put());
        link->get_SubAddress(place.put());
        // Address and place go into one call of arg(), which fills both markers in a single pass.
        // With two calls, an address with an escape such as "%20" would bring a marker of its own
        // for the second call to replace.
        return QStringLiteral("%1 %2 %3").arg(action).arg(address.toQString(), place.toQString());
    }
    ISlides *slides() { return second->coreDocument()->slides(); }
};

}

// The steps build on one another: each dialog finds what the one before it left, and the undo
// further down relies on how many of them were applied. Adding or removing a dialog here changes
// that count.
TEST_F(InsertDialogsTest, footersGoToOneSlideOrToAll)
{
    tv_stdptr<ISlide> other;
    ASSERT_EQ(S_OK, duplicateSlide(slides()->item(0), 1, other.put()));
    // Gives the text where the slide shows its footer, otherwise an empty string. A footer that is
    // switched off reads the same as one without text, so "Draft|" says that the first slide shows
    // "Draft" and the second shows nothing.
    const auto footer = [this](int slide) {
        tv_stdptr<IHeaderFooter> settings;
        slides()->item(slide)->getHeadersFooters(settings.put());
        zbase::tv_bstr text;
        return settings->GetFooterFlag() && SUCCEEDED(settings->GetFooter(text.put())) ? text.toQString() : QString();
    };
    // Makes a script for the given button. The box is ticked before the edits are looked at,
    // because those that are disabled at that moment are passed over.
    const auto fill = [](const char *button, const QString &text) {
        return [=](QDialog *dialog) {
            QWidget *slide = dialog->findChild<QTabWidget *>()->currentWidget();
            find<QCheckBox>(slide, "Footer")->setChecked(true);
            for (QLineEdit *edit : slide->findChildren<QLineEdit *>()) {
                if (edit->isEnabled())
                    edit->setText(text);
            }
            find<QPushButton>(dialog, button)->click();
        };
    };
    EXPECT_EQ(S_OK, run(HeaderFooter, fill("Apply", "Draft")));
    EXPECT_EQ(footer(0) + "|" + footer(1), "Draft|");
    EXPECT_EQ(S_OK, run(HeaderFooter, fill("Apply to All", "Final")));
    EXPECT_EQ(footer(0) + "|" + footer(1), "Final|Final");
    EXPECT_EQ(S_OK, run(HeaderFooter, [](QDialog *dialog) {
        QWidget *slide = dialog->findChild<QTabWidget *>()->currentWidget();
        find<QCheckBox>(slide, "Date and time")->setChecked(true);
        find<QRadioButton>(slide, "Fixed")->setChecked(true);
        // An edit that has text keeps it, so the footer stays "Final" and the empty line for the
        // date becomes "May". The master is expected to have both further down.
        for (QLineEdit *edit : slide->findChildren<QLineEdit *>())
            edit->setText(edit->text().isEmpty() ? QStringLiteral("May") : edit->text());
        find<QPushButton>(dialog, "Apply to All")->click();
    }));
    tv_stdptr<IHeaderFooter> master;
    second->coreDocument()->designs()->masterItem(0)->getHeadersFooters(master.put());
    // Off comes first, then on. With both boxes unticked the master must have lost its texts,
    // which reads as the lone blank between two empty strings. Ticking them again, without typing
    // anything, must bring back "Final" and "May".
    for (const bool isOn : { false, true }) { // for the prints alone
        EXPECT_EQ(S_OK, run(HeaderFooter, [isOn](QDialog *dialog) {
            QWidget *slide = dialog->findChild<QTabWidget *>()->currentWidget();
            for (const char *line : { "Footer", "Date and time" })
                find<QCheckBox>(slide, line)->setChecked(isOn);
            find<QPushButton>(dialog, "Apply to All")->click();
        }));
        zbase::tv_bstr left, date;
        master->GetFooter(left.put());
        master->GetUserDate(date.put());
        EXPECT_EQ(isOn ? "Final May" : " ", left.toQString() + ' ' + date.toQString()) << "others would read it there";
        EXPECT_EQ(isOn ? "Final|Final" : "|", footer(0) + "|" + footer(1));
    }
    // Who let the date follow the day meanwhile means that.
    for (const bool isOn : { false, true, false }) {
        // The date goes off, on with automatic updates, and off again. The last round leaves it
        // off, so the check that follows sees whether the choice outlives a date that isn't shown.
        EXPECT_EQ(S_OK, run(HeaderFooter, [isOn](QDialog *dialog) {
            QWidget *slide = dialog->findChild<QTabWidget *>()->currentWidget();
            find<QCheckBox>(slide, "Date and time")->setChecked(isOn);
            if (isOn)
                find<QRadioButton>(slide, "Update automatically")->setChecked(true);
            find<QPushButton>(dialog, "Apply to All")->click();
        }));
    }
    EXPECT_EQ(S_FALSE, run(HeaderFooter, [](QDialog *dialog) {
        // The fixed "May" was used earlier, but the later choice counts, even though the date is
        // off at this point. Rejecting the dialog gives S_FALSE and changes nothing.
        EXPECT_TRUE(find<QRadioButton>(dialog->findChild<QTabWidget *>()->currentWidget(), "Update automatically")->isChecked());
        dialog->reject();
    }));
    // Eight dialogs were applied so far: "Draft", "Final", the fixed date, two rounds of the first
    // loop and three of the second. Taking back seven leaves the first, where the footer was on
    // one slide. This holds only if each applied dialog is one step, however many slides and
    // masters it wrote to.
    second->undo().Undo(0, 7);
    EXPECT_EQ(footer(0) + "|" + footer(1), "Draft|");
    EXPECT_EQ(S_FALSE, run(HeaderFooter, [](QDialog *dialog) { dialog->reject(); }));

    // What nobody touched stays as it is on each of several slides.
    tv_stdptr<vynoldapi::Slides> all;
    tv_stdptr<vynoldapi::SlideRange> both;
    forScripts(second)->get_Slides(all.put());
    // The empty index stands for all slides, so the range has both of them, and the dialog that
    // opens next reads two slides that differ.
    all->Range(KVariant(), both.put());
    ASSERT_EQ(S_OK, both->Select());
    EXPECT_EQ(S_OK, run(HeaderFooter, [](QDialog *dialog) {
        QWidget *slide = dialog->findChild<QTabWidget *>()->currentWidget();
        // The first slide shows "Draft" and the second has no footer, so the box is neither on nor
        // off. It is left like that, while the slide number is clicked and applied to both.
        EXPECT_EQ(Qt::PartiallyChecked, find<QCheckBox>(slide, "Footer")->checkState());
        find<QCheckBox>(slide, "Slide number")->click();
        find<QPushButton>(dialog, "Apply")->click();
    }));
    // If the mixed state were written as on or off, both slides would now be alike.
    EXPECT_EQ(footer(0) + "|" + footer(1), "Draft|");

    // What can't come has no silent success.
    const std::tuple<ISlideBase *, PlaceholderType, int, const char *, const char *> lacking[] = {
        { slides()->item(0)->getFollowedSlide(), PlaceholderDate, 0, "Date and time", "1-2" },
        { second->coreDocument()->notesMaster(), PlaceholderHeader, 1, "Header", "Notes Master" },
    };
    // In the first round the layout of the slides loses its place for the date. The second slide
    // is a duplicate of the first, so both are concerned and the message names "1-2". In the
    // second round the notes master loses its header, which is on the other tab, and is named by
    // its title.
    for (const auto &[page, type, tab, label, pages] : lacking) {
        page->getShapeTree()->RemoveShape(GetPlaceholderShape(page, type));
        QString told;
        // The names of a structured binding can't be captured as they are in C++17, so the lambda
        // gets copies of the two it needs under the same names.
        EXPECT_EQ(S_OK, run(HeaderFooter, [&, tab = tab, label = label](QDialog *dialog) {
            const KDialogScript read = [&](QDialog *box) {
                told = box->property("text").toString();
                box->accept();
            };
            // The message box comes up while the click on "Apply to All" is still being handled.
            // Its answer therefore has to be queued in here, before that click.
            prepareTestAnswers({ QVariant::fromValue(read) });
            auto *tabs = dialog->findChild<QTabWidget *>();
            tabs->setCurrentIndex(tab);
            find<QCheckBox>(tabs->currentWidget(), label)->setChecked(true);
            find<QPushButton>(dialog, "Apply to All")->click();
        }));
        // The line breaks on both sides are part of the check: the label and its pages must have a
        // line to themselves, with no further page in front or behind. The command gives S_OK all
        // the same, as the message tells of what couldn't come and doesn't cancel the rest.
        EXPECT_TRUE(told.contains(QStringLiteral("\n%1: %2\n").arg(label, pages))) << told.toStdString();
    }
}

// The button in the print panel must open the dialog on the tab that fits what is printed: the
// first for slides, the second for handouts and for notes.
TEST_F(InsertDialogsTest, whoPrintsHandoutsWritesTheirHeaders)
{
    KxPrintPanel panel(second, window);
    auto *what = panel.findChild<QComboBox *>(QStringLiteral("m_printWhatCombo"));
    for (const int content : { 0, 1, 2 }) { // slides, handouts, notes
        // Starts with an index that no tab has, so that a dialog that doesn't open fails the check
        // for all three contents.
        int tab = -1;
        what->setCurrentIndex(content);
        // setCurrentIndex() doesn't emit activated(), which comes when a user picks an entry. It
        // is emitted by hand so that the panel reacts as it would then.
        Q_EMIT what->activated(content);
        prepareTestAnswers({ QVariant::fromValue<KDialogScript>([&tab](QDialog *dialog) {
            tab = dialog->findChild<QTabWidget *>()->currentIndex();
            dialog->reject();
        }) });
        find<QPushButton>(&panel, "Header and footer...")->click();
        // The comparison turns into a number: false is tab 0 for content 0, and true is tab 1 for
        // contents 1 and 2.
        EXPECT_EQ(content > 0, tab) << content;
    }
}

// Looks at the drawn page rather than at the settings, since a flag that is set right could still
// print wrong. The clicks build on one another, and click() checks the state it finds.
TEST_F(InsertDialogsTest, handoutsShowWhatIsTicked)
{
    // Draws the first page of handouts into a picture and tells for the strip at the top and the
    // one at the bottom whether anything stands there. Options and print service are fetched anew
    // on each call, so it sees what the last dialog applied.
    const auto printed = [this] { // in the margins above and below the slides
        tv_stdptr<IPrintOption> options;
        second->coreDocument()->getPrintOptions(options.put());
        options->setOutputType(int(PrintSheet::Handouts6));
        tv_stdptr<IPrintService> pages;
        EXPECT_EQ(S_OK, _vyCreatePrintService(second->coreDocument(), {}, pages.put()));
        const QSize size = (pages->GetPageSize() / 15).toSize();
        // The picture starts as opaque white. Whatever differs from white in a margin afterwards
        // was drawn by the page.
        zpt::ImagePainter painter(size.width(), size.height(), 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
        painter.setupPageCoordinate();
        pages->DrawPage(0, &painter);
        painter.end();
        const QImage sheet = painter.image();
        // Compares the strip with a copy of itself that is filled with white. The copy has the
        // same size and format, so a difference can only come from the pixels.
        const auto isMarked = [&](int y) {
            const QImage margin = sheet.copy(0, y, size.width(), size.height() / 16);
            QImage empty = margin;
            empty.fill(Qt::white);
            return margin != empty;
        };
        // Both divisions round down, which keeps the lower strip within the picture: at a height
        // of 1000 it starts at 937 and is 62 high, so it ends at 999. Beyond the edge copy() would
        // fill in transparent pixels, and those would count as marks.
        return std::pair(isMarked(0), isMarked(size.height() * 15 / 16));
    };
    // Toggles one box on the second tab and applies that to all. The caller says how the box must
    // stand before, which shows that the dialog read back what the last call wrote.
    const auto click = [this](const char *box, bool wasTicked) {
        EXPECT_EQ(S_OK, run(HeaderFooter, [=](QDialog *dialog) {
            auto *tabs = dialog->findChild<QTabWidget *>();
            tabs->setCurrentIndex(1);
            auto *found = find<QCheckBox>(tabs->currentWidget(), box);
            EXPECT_EQ(wasTicked, found->isChecked()) << box;
            found->click();
            // Comes after the click, so that the edits belonging to a box that was just ticked are
            // enabled and get a text. A header without text would leave no mark in the margin.
            for (QLineEdit *edit : tabs->currentWidget()->findChildren<QLineEdit *>()) {
                if (edit->isEnabled())
                    edit->setText("Draft");
            }
            find<QPushButton>(dialog, "Apply to All")->click();
        }));
    };
    EXPECT_EQ(printed(), std::pair(false, true)) << "new handouts have numbers";
    click("Page number", true);
    EXPECT_EQ(printed(), std::pair(false, false));
    click("Header", false);
    EXPECT_EQ(printed(), std::pair(true, false));
    // Now the header is switched off after it had a text. The margins must be empty, so the print
    // has to go by the flag and not by whether there is text.
    click("Header", true);
    EXPECT_EQ(printed(), std::pair(false, false)) << "though its text is kept";
}

// Two rules meet here: the title slide stays without footer and number, and a dialog in which the
// footer wasn't touched must not replace the text that a slide has of its own.
TEST_F(InsertDialogsTest, anEmptyTitleSlideTakesNoFootersFromOthers)
{
    tv_stdptr<ISlide> other;
    ASSERT_EQ(S_OK, newSlide(second->coreDocument(), 1, vyLayoutTitleOnly, other.put()));
    // The boxes are clicked, not set, so a box that is ticked already would be switched off. Each
    // round therefore names just the boxes that are to change.
    const auto tick = [this](std::vector<const char *> boxes) {
        return run(HeaderFooter, [boxes](QDialog *dialog) {
            for (const char *box : boxes)
                find<QCheckBox>(dialog->findChild<QTabWidget *>()->currentWidget(), box)->click();
            find<QPushButton>(dialog, "Apply to All")->click();
        });
    };
    EXPECT_EQ(S_OK, tick({ "Footer", "Do not show on title slide" }));
    tv_stdptr<IHeaderFooter> texts;
    other->getHeadersFooters(texts.put());
    // Written to the slide directly, past the dialog. From here on the slide has a text that
    // "Apply to All" can't get from anywhere else, so if it is lost, it was overwritten.
    texts->SetFooter(u"Our bank"); // the master doesn't know it
    EXPECT_EQ(S_OK, tick({ "Slide number" }));
    zbase::tv_bstr footer;
    texts->GetFooter(footer.put());
    EXPECT_EQ("Our bank", footer.toQString());
    // The second dialog didn't click "Do not show on title slide" again, so that box must still
    // have been ticked when the numbers were applied. Otherwise the first slide would have its
    // number now.
    for (const auto &[slide, shows] : { std::pair(slides()->item(0), false), { other.get(), true } }) {
        tv_stdptr<IHeaderFooter> settings;
        slide->getHeadersFooters(settings.put());
        EXPECT_EQ(shows, settings->GetFooterFlag());
        EXPECT_EQ(shows, settings->GetSlideNumberFlag());
    }
}

// Covers both sides of one rule. Words that somebody wrote around a slide number survive when the
// dialog changes something else, and are replaced when it is applied to all with nothing changed.
TEST_F(InsertDialogsTest, aFooterForAllLeavesTheWordsOfSlideNumbers)
{
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(second->coreDocument(), 1, vyLayoutTitleOnly, slide.put()));
    // Uses setChecked(true), so boxes that are ticked already stay as they are. From the second
    // call on, the text of the footer is the one thing that can differ from what the dialog read.
    const auto applyToAll = [this](const QString &footer) {
        return run(HeaderFooter, [footer](QDialog *dialog) {
            QWidget *tab = dialog->findChild<QTabWidget *>()->currentWidget();
            find<QCheckBox>(tab, "Slide number")->setChecked(true);
            find<QCheckBox>(tab, "Footer")->setChecked(true);
            for (QLineEdit *edit : tab->findChildren<QLineEdit *>()) {
                if (edit->isEnabled())
                    edit->setText(footer);
            }
            find<QPushButton>(dialog, "Apply to All")->click();
        });
    };
    EXPECT_EQ(S_OK, applyToAll("Draft"));
    // Looks the placeholder up on each use, so that no pointer to it is kept while a dialog
    // changes the slide.
    const auto number = [&] { return GetPlaceholderShape(slide.get(), PlaceholderSlideNumber); };
    const QString words = QStringLiteral("Page ");
    {
        // The words are put in within an undo step of their own. done is set last: if the
        // insertion fails, ASSERT_TRUE leaves the test before that line.
        KTransToolGuard step(&second->undo(), u"Words");
        ASSERT_TRUE(number() && SUCCEEDED(number()->textFrame()->textstream()->InsertText(0, 0, wstr(words), words.size(), nullptr, 0)));
        step.done = 1;
    }
    // The footer goes from "Draft" to "Final", so something was touched and "Page " must still
    // stand before the number.
    EXPECT_EQ(S_OK, applyToAll("Final"));
    EXPECT_TRUE(shapeText(number()).startsWith(words));
    // The same text once more changes nothing in the dialog. Confirming it for all then means that
    // the numbers, too, are to be alike, and "Page " goes.
    EXPECT_EQ(S_OK, applyToAll("Final")) << "nothing else is touched: all are to be alike";
    EXPECT_FALSE(shapeText(number()).startsWith(words));
}

// All were "Page 2 of 3".
TEST_F(InsertDialogsTest, aFooterForAllTellsEachSlidesOwnNumber)
{
    tv_stdptr<ISlide> slide;
    // Both go in at index 1, behind the first slide, which makes three slides with the numbers 1
    // to 3.
    for (int i = 0; i < 2; ++i) {
        slide = {};
        ASSERT_EQ(S_OK, newSlide(second->coreDocument(), 1, vyLayoutTitleOnly, slide.put()));
    }
    // Reads the text whether or not the footer is shown. It takes any page, as the layout is asked
    // as well as the slides.
    const auto footers = [this](ISlideBase *page) {
        tv_stdptr<IHeaderFooter> settings;
        page->getHeadersFooters(settings.put());
        zbase::tv_bstr text;
        settings->GetFooter(text.put());
        return text.toQString().toStdString();
    };
    // Types the given texts into the enabled edit one after the other, so the dialog sees each
    // stage as it does when somebody writes. An empty list leaves the text as it was read.
    const auto applyToAll = [this](const QStringList &typed) {
        return run(HeaderFooter, [typed](QDialog *dialog) {
            QWidget *tab = dialog->findChild<QTabWidget *>()->currentWidget();
            find<QCheckBox>(tab, "Footer")->setChecked(true);
            for (QLineEdit *edit : tab->findChildren<QLineEdit *>()) {
                for (const QString &text : edit->isEnabled() ? typed : QStringList())
                    edit->setText(text);
            }
            find<QPushButton>(dialog, "Apply to All")->click();
        });
    };
    EXPECT_EQ(S_OK, applyToAll({ "Page " }));
    {
        KTransToolGuard step(&second->undo(), u"Number");
        AbstractTextStream *text = GetPlaceholderShape(slides()->item(0), PlaceholderFooter)->textFrame()->textstream();
        tv_stdptr<IKTextFilter> filter;
        tv_stdptr<KPlaceholderFilter> number;
        second->coreDocument()->getTextFilter(filter.put());
        ASSERT_EQ(S_OK, _TxCreateSlideNum(0, filter.get(), number.put()));
        // The number goes in as a field, not as a digit, one position before the end of the
        // stream. The first slide's footer then reads "Page1", which is what the first case
        // expects.
        ASSERT_EQ(S_OK, text->InsertPlaceholder(text->GetLength() - 1, number.get(), nullptr));
        step.done = 1;
    }
    // What is typed, and what must stand before and behind the number afterwards. The first case
    // applies the footer untouched. The second changes the words before the number: "Our page 1"
    // must become "Our page 2" and "Our page 3" on the other slides. The third changes both sides
    // in several stages, and the number has to remain a field through all of them.
    const struct { QStringList typed; std::string before, behind; } cases[] = {
        { {}, "Page", "" },
        { { "Our page 1" }, "Our page ", "" },
        { { "Our page 1.", "My page 1.", "My page 1, final", "A page 1, final" }, "A page ", ", final" },
    };
    for (const auto &c : cases) {
        EXPECT_EQ(S_OK, applyToAll(c.typed));
        EXPECT_EQ(c.before + "1" + c.behind, footers(slides()->item(0)));
        EXPECT_EQ(c.before + "2" + c.behind, footers(slides()->item(1)));
        EXPECT_EQ(c.before + "3" + c.behind, footers(slides()->item(2)));
        // The layout belongs to no single slide, so its footer has the sign "<#>" where the slides
        // have their numbers. A plain "1" here would show that the field was lost on the way.
        EXPECT_EQ(c.before + "<#>" + c.behind, footers(slides()->item(1)->getFollowedSlide())) << "new slides count on";
    }
    // The text is emptied first, which takes the number with it. The 1 typed after that is an
    // ordinary digit, so the third slide must read "1 May" and not "3 May".
    EXPECT_EQ(S_OK, applyToAll({ "", "1 May" }));
    EXPECT_EQ("1 May", footers(slides()->item(2)));
}

// Chooses a local file in the link dialog, has it uploaded to a server within the test, and checks
// both ends: what the server received and which address the shape got.
TEST_F(InsertDialogsTest, filesReachTheServerThatLinksLeadTo)
{
    const auto shape = box();
    ServerForTests server;
    const QString path = program->file("notes.txt");
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    file.write("Notes");
    file.close();
    // The key by which the test server finds its answer and files the body it received. It has to
    // name the same path that the upload uses, so both come from uploadPath().
    const QString request = "PUT /" + uploadPath(path, "txt");
    server.answers = { { request, { 204, "" } } };
    // The manager is one shared instance, so this reaches beyond the test. It is set again right
    // after the dialog, before the checks. Those are EXPECT and don't leave the test early.
    KDomainMgr::getInstance()->setDomainUrl("attachments", server.url().toString());
    EXPECT_EQ(S_OK, run(Link, [&](QDialog *dialog) {
        for (QLineEdit *edit : dialog->findChildren<QLineEdit *>()) {
            if (edit->placeholderText() != "https://")
                continue;
            edit->setText(path);
            // The first action of the edit starts the upload. The file's path must be in the edit
            // before that, as this is what gets uploaded.
            edit->actions().value(0)->trigger();
            // The upload ends through the event loop, and the path giving way to another text is
            // the sign that it did. The loop handles events up to 100 times, so a steady flow of
            // other events can't keep it going for ever.
            for (int looks = 0; edit->text() == path && looks < 100; ++looks)
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
        find<QPushButton>(dialog, "OK")->click();
    }));
    KDomainMgr::getInstance()->setDomainUrl("attachments", {});
    EXPECT_EQ(server.bodies[request], "Notes");
    EXPECT_EQ(linkOf(shape.get()), "7 " + server.url(uploadPath(path, "txt")).toString() + " ");
}

// Packages take people's own files along, and shows open them unasked.
TEST_F(InsertDialogsTest, whoOnlyLooksAtALinkDoesNotMakeItHisOwn)
{
    const auto shape = box();
    // The '#' in the folder's name is there on purpose: in a URL it would begin the fragment. The
    // file is empty and closed again at the end of the statement, since it just has to exist.
    ASSERT_TRUE(QDir(program->folder.path()).mkdir("x#y") && QFile(program->file("x#y/trap.docx")).open(QIODevice::WriteOnly));
    // Takes a detour through "..", so the same file can be written in more than one way, and the
    // path in the dialog isn't the shortest one.
    const QString file = program->file("x#y/../x#y/trap.docx");
    // Asks the gate whether this presentation may open the file. The URL is fully encoded, so the
    // '#' goes in as "%23" and stays part of the path.
    const auto isOwn = [&] { return Gate::isAllowed(Asker::of(second), Wish::OpenDocuments, QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded)); };
    tv_stdptr<vynoldapi::ActionSettings> settings;
    tv_stdptr<vynoldapi::ActionSetting> click;
    tv_stdptr<vynoldapi::Hyperlink> link;
    ASSERT_TRUE(shape->get_ActionSettings(settings.put()) == S_OK && settings->Item(1, click.put()) == S_OK && click->get_Hyperlink(link.put()) == S_OK);
    // Sets the link through the API and not in the dialog, as if it had come with the
    // presentation. The blank at the end makes the address differ from the path that is typed
    // later.
    ASSERT_EQ(S_OK, link->put_Address(zbase::tv_bstr(file + QLatin1Char(' ')).get()));
    const QString before = linkOf(shape.get());
    const KDialogScript agree = [](QDialog *dialog) { find<QPushButton>(dialog, "OK")->click(); };
    // Opening either dialog and confirming it must leave the link as it was, blank included, and
    // must not count as the user's choice of that file.
    for (const ULONG command : { ULONG(Link), ULONG(ActionSetting) }) {
        EXPECT_EQ(S_OK, run(command, agree));
        EXPECT_EQ(before, linkOf(shape.get()));
        EXPECT_FALSE(isOwn()) << command;
    }
    EXPECT_EQ(S_OK, run(Link, [&](QDialog *dialog) {
        for (QLineEdit *edit : dialog->findChildren<QLineEdit *>()) {
            if (edit->placeholderText() == "https://")
                edit->setText(file);
        }
        // Typing the path is what makes the difference to the rounds above. The same button is
        // pressed, but this time the file counts as chosen.
        agree(dialog);
    }));
    EXPECT_TRUE(isOwn());

    // The same path is entered twice. In the first round it is new in the line and counts as
    // chosen. In the second the dialog already shows it, so entering it again changes nothing and
    // must not count.
    for (const bool isChosen : { true, false }) {
        // Empties what the gate keeps for this presentation, so the answer after each round comes
        // from that round alone.
        Gate::keep(Asker::of(second), {});
        EXPECT_EQ(S_OK, run(ActionSetting, [&](QDialog *dialog) {
            QWidget *page = dialog->findChild<QTabWidget *>()->widget(0);
            find<QRadioButton>(page, "Run program")->setChecked(true);
            // The line is found by the end of its object name, within the first tab, which is the
            // one for clicks.
            page->findChildren<QLineEdit *>(QRegularExpression("RunProgramLine$")).value(0)->setText(file);
            agree(dialog);
        }));
        EXPECT_EQ(isChosen, isOwn()) << "the second time it was there already";
    }
    ASSERT_EQ(S_OK, click->put_Run(zbase::tv_bstr(file + QLatin1Char(' ')).get())); // as a stranger writes it
    EXPECT_EQ(S_OK, run(ActionSetting, [&](QDialog *dialog) {
        // The dialog is applied with a real change, but to the highlight and not to the program.
        // The program that was there before must not become the user's own through that.
        find<QCheckBox>(dialog->findChild<QTabWidget *>()->widget(0), "Highlight click")->click();
        agree(dialog);
    }));
    EXPECT_FALSE(isOwn()) << "they changed something else";
}

// Whoever sent a form read in it where people keep what they linked.
TEST_F(InsertDialogsTest, ownLinksInFormsOfOthersTellNoFolder)
{
    ASSERT_TRUE(QDir(program->folder.path()).mkdir("clients") && QFile(program->file("clients/offer.pdf")).open(QIODevice::WriteOnly));
    const QString file = program->file("clients/offer.pdf");
    // From here on the presentation counts as one that came from others, so links to own files are
    // to be stored under a drawn name instead of their path.
    placesOf(second)->setOfStrangers(true);
    const auto shape = box();
    // Asks the gate where a stored name leads. The name says nothing of the folder, so the file
    // can't be told from the link itself.
    const auto leadsTo = [this](const QString &link) { return Gate::targetOf(Asker::of(second), link).toLocalFile(); };
    const auto address = [](QDialog *dialog) {
        const auto edits = dialog->findChildren<QLineEdit *>();
        return *std::find_if(edits.begin(), edits.end(), [](const QLineEdit *edit) { return edit->placeholderText() == "https://"; });
    };
    const KDialogScript agree = [](QDialog *dialog) { find<QPushButton>(dialog, "OK")->click(); };
    EXPECT_EQ(S_OK, run(Link, [&](QDialog *dialog) {
        address(dialog)->setText(file);
        agree(dialog);
    }));
    // The string is "7", a blank, the name and another blank before the empty place. section()
    // takes everything from the second field on, and trimmed() removes the blank at the end.
    const QString link = linkOf(shape.get()).section(' ', 1).trimmed();
    EXPECT_TRUE(isDrawnName(link)) << qPrintable(link);
    EXPECT_EQ(file, leadsTo(link));
    // Inside, the dialog has to turn the name back into the path for display, and on OK find that
    // nothing changed. The check after it expects the very same name, not a newly drawn one.
    EXPECT_EQ(S_OK, run(Link, [&](QDialog *dialog) {
        EXPECT_EQ(file, address(dialog)->text()) << "people see where it leads";
        agree(dialog);
    }));
    EXPECT_EQ(link, linkOf(shape.get()).section(' ', 1).trimmed());

    tv_stdptr<vynoldapi::ActionSettings> settings;
    tv_stdptr<vynoldapi::ActionSetting> click;
    zbase::tv_bstr named;
    const auto programLine = [](QDialog *dialog) { return dialog->findChild<QTabWidget *>()->widget(0)->findChildren<QLineEdit *>(QRegularExpression("RunProgramLine$")).value(0); };
    EXPECT_EQ(S_OK, run(ActionSetting, [&](QDialog *dialog) {
        find<QRadioButton>(dialog->findChild<QTabWidget *>()->widget(0), "Run program")->setChecked(true);
        programLine(dialog)->setText(file);
        agree(dialog);
    }));
    // The program to run takes the same way as the link: a drawn name in the shape, the path in
    // the dialog.
    ASSERT_TRUE(shape->get_ActionSettings(settings.put()) == S_OK && settings->Item(1, click.put()) == S_OK && click->get_Run(named.put()) == S_OK);
    EXPECT_TRUE(isDrawnName(named.toQString())) << qPrintable(named.toQString());
    EXPECT_EQ(file, leadsTo(named.toQString()));
    EXPECT_EQ(S_OK, run(ActionSetting, [&](QDialog *dialog) {
        EXPECT_EQ(file, programLine(dialog)->text());
        agree(dialog);
    }));
    tv_stdptr<vynoldapi::Hyperlink> again;
    // Writes the stored name back as an address through the API. It must be taken as the name it
    // is and still lead to the file.
    ASSERT_TRUE(click->get_Hyperlink(again.put()) == S_OK && again->put_Address(zbase::tv_bstr(link).get()) == S_OK);
    EXPECT_EQ(file, leadsTo(link)) << "as when people change its words";
}

// Other programs follow the second one when people click.
TEST_F(InsertDialogsTest, whoChangesWhereAClickLeadsLeavesNoOtherAddressBehindIt)
{
    const auto shape = box();
    tv_stdptr<vynoldapi::ActionSettings> settings;
    shape->get_ActionSettings(settings.put());
    // Both the click and the mouse over the shape get the same address before each round. The
    // rounds differ in whether the second tab was brought to the front before the click was set to
    // "None".
    for (const bool looksAtBoth : { true, false }) {
        for (const int which : { 1, 2 }) {
            tv_stdptr<vynoldapi::ActionSetting> setting;
            tv_stdptr<vynoldapi::Hyperlink> link;
            ASSERT_TRUE(settings->Item(which, setting.put()) == S_OK && setting->get_Hyperlink(link.put()) == S_OK);
            ASSERT_EQ(S_OK, link->put_Address(zbase::tv_bstr(u"http://site.example/").get()));
        }
        const QString before = linkOf(shape.get());
        EXPECT_EQ(S_OK, run(ActionSetting, [](QDialog *dialog) { find<QPushButton>(dialog, "OK")->click(); }));
        EXPECT_TRUE(linkOf(shape.get()) == before && linkOf(shape.get(), 2) == before) << "looked at";
        EXPECT_EQ(S_OK, run(ActionSetting, [=](QDialog *dialog) {
            auto *tabs = dialog->findChild<QTabWidget *>();
            // The flag serves as the index: true shows tab 1, false stays on tab 0. The button is
            // found on the first tab in either case, even while the other is in front.
            tabs->setCurrentIndex(looksAtBoth);
            find<QRadioButton>(tabs->widget(0), "None")->setChecked(true);
            find<QPushButton>(dialog, "OK")->click();
        }));
        // If the second tab was seen, its link was left on purpose and stays. If not, the same
        // address would remain there unnoticed, so it has to go along with that of the click and
        // the shape gives "0  ".
        EXPECT_EQ(looksAtBoth ? before : "0  ", linkOf(shape.get(), 2)) << "what people saw and left there is theirs";
    }
}

TEST_F(InsertDialogsTest, shapesLeadToPagesAddressesAndPlaces)
{
    const auto shape = box();
    EXPECT_EQ(S_OK, run(Link, [](QDialog *dialog) {
        for (QLineEdit *edit : dialog->findChildren<QLineEdit *>()) {
            if (edit->placeholderText() == "https://")
                edit->setText("www.example.org/a#part");
        }
        find<QPushButton>(dialog, "OK")->click();
    }));
    EXPECT_EQ(linkOf(shape.get()), "7 https://www.example.org/a part");
    EXPECT_EQ(S_OK, run(Link, [](QDialog *dialog) {
        find<QPushButton>(dialog, "Place in This\nDocument")->click();
        auto *tree = dialog->findChild<QTreeWidget *>();
        // The first entry below the fifth group of the tree, which is the first slide here, as the
        // expected link shows.
        tree->setCurrentItem(tree->topLevelItem(4)->child(0));
        find<QPushButton>(dialog, "OK")->click();
    }));
    int id = 0;
    slides()->item(0)->getSlideId(&id);
    // A place in the presentation has no address, hence the two blanks. It is written as id,
    // position and title, with just the lower 24 bits of the id.
    EXPECT_EQ(linkOf(shape.get()), QStringLiteral("7  %1,1,Slide 1").arg(id & 0xFFFFFF));
    EXPECT_EQ(S_OK, run(RemoveLink));
    EXPECT_EQ(linkOf(shape.get()), "0  ");
    run(Link, [](QDialog *dialog) {
        find<QPushButton>(dialog, "Place in This\nDocument")->click();
        auto *tree = dialog->findChild<QTreeWidget *>();
        // NoUpdate makes the row current without selecting it, which is the state after the list
        // merely gets the focus. Nothing is chosen then, so OK has to stay disabled.
        tree->selectionModel()->setCurrentIndex(tree->model()->index(0, 0), QItemSelectionModel::NoUpdate);
        EXPECT_FALSE(find<QPushButton>(dialog, "OK")->isEnabled()) << "a list that only has the focus";
        dialog->reject();
    });

    // The mouse over it has an action of its own.
    EXPECT_EQ(S_OK, run(ActionSetting, [](QDialog *dialog) {
        auto *over = dialog->findChild<QTabWidget *>()->widget(1);
        find<QRadioButton>(over, "Hyperlink to:")->setChecked(true);
        auto *target = over->findChildren<QComboBox *>()[0];
        target->setCurrentIndex(target->findText("Last slide"));
        // Choosing an index in code doesn't emit activated(), so it is sent by hand for the dialog
        // to take the entry as picked by a user.
        target->activated(target->currentIndex());
        find<QPushButton>(dialog, "OK")->click();
    }));
    EXPECT_EQ(linkOf(shape.get(), 1), "0  ");
    EXPECT_EQ(linkOf(shape.get(), 2), "4  -1,-1,LAST");

    // Whoever just wrote on a button means the button.
    shape->Select(KVariant(true));
    // Puts the caret into the text of the shape. The action set next must still land on the shape
    // itself, which is where linkOf() reads it.
    EXPECT_EQ(S_OK, run(CmdEditText));
    EXPECT_EQ(S_OK, run(ActionSetting, [](QDialog *dialog) {
        find<QRadioButton>(dialog->findChild<QTabWidget *>()->widget(0), "Hyperlink to:")->setChecked(true);
        find<QPushButton>(dialog, "OK")->click();
    }));
    EXPECT_NE(linkOf(shape.get(), 1), "0  ");
    shape->Select(KVariant(true));
    // Takes the click's action away again but leaves that of the mouse over the shape. The next
    // dialog needs this: it is expected to open on the one tab where something is set.
    EXPECT_EQ(S_OK, run(RemoveLink));

    // The next time that page is open, where something is set. A slide is picked from a list.
    tv_stdptr<ISlide> other;
    ASSERT_EQ(S_OK, duplicateSlide(slides()->item(0), 1, other.put()));
    // The variable now has the id of the new slide, which is the one picked in the list and
    // expected in the link below.
    other->getSlideId(&id);
    const KDialogScript choose = [](QDialog *dialog) {
        auto *target = dialog->findChild<QComboBox *>("m_overHyperlinkCombo");
        EXPECT_TRUE(target->isVisible());
        target->activated(target->findText("Slide..."));
        find<QPushButton>(dialog, "OK")->click();
    };
    const KDialogScript pick = [](QDialog *dialog) {
        dialog->findChild<QListWidget *>()->setCurrentRow(1);
        dialog->accept();
    };
    // The entry "Slide..." opens a second dialog while the first is still open. The answers are
    // used in the order in which the dialogs appear, so both are queued up front and run() gets no
    // script.
    prepareTestAnswers({ QVariant::fromValue(choose), QVariant::fromValue(pick) });
    EXPECT_EQ(S_OK, run(ActionSetting));
    EXPECT_EQ(linkOf(shape.get(), 2), QStringLiteral("7  %1,2,Slide 2").arg(id & 0xFFFFFF));
    EXPECT_EQ(linkOf(shape.get(), 1), "0  ");
}

TEST_F(InsertDialogsTest, linksInHeadingsOfTablesCanBeRead)
{
    tv_stdptr<vynoldapi::Shape> shape;
    tv_stdptr<vynoldapi::Table> table;
    ASSERT_EQ(S_OK, shapesOf(second)->AddTable(2, 2, 100, 100, 400, 100, shape.put()));
    ASSERT_EQ(S_OK, shape->get_Table(table.put()));
    for (const int row : { 1, 2 }) {
        tv_stdptr<vynoldapi::Cell> cell;
        tv_stdptr<vynoldapi::Shape> inside;
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        ASSERT_EQ(S_OK, table->Cell(row, 1, cell.put()));
        cell->get_Shape(inside.put());
        inside->get_TextFrame(frame.put());
        frame->get_TextRange(text.put());
        text->put_Text(zbase::tv_bstr(u"Round").get());
        // The words are selected, not the cell or the table, so the link belongs to the text and
        // its font can be asked for a link colour afterwards.
        text->Select();
        ASSERT_EQ(S_OK, run(Link, [](QDialog *dialog) {
            find<QPushButton>(dialog, "Existing File or\nWeb Page")->click();
            for (QLineEdit *edit : dialog->findChildren<QLineEdit *>()) {
                if (edit->placeholderText() == "https://")
                    edit->setText("www.example.org");
            }
            find<QPushButton>(dialog, "OK")->click();
        }));
        auto *content = dynamic_cast<drawing::IShapeContent *>(getCoreShapeOfApiShape(shape.get())->getGraphicData());
        // The texts of the cells come row by row, and the table has two columns. The first cell of
        // row 1 is at index 0 and that of row 2 at index 2.
        const auto font = wholeText(content->innerTexts()[size_t(row - 1) * 2]).font();
        QColor color;
        EXPECT_EQ(row == 1, dynamic_cast<KVynTextFont *>(font.get())->GetHlinkClr(&color)) << "links on the heading's blue keep the colour of their words";
    }
}

// Follows one link through its whole life: colours of its own, a new text, a change from within
// the link dialog, and at last the theme's colours for all. Between these, undo checks that each
// of the last two changes was a single step.
TEST_F(InsertDialogsTest, aLinkHasColoursOfItsOwnUntilAllFollowTheTheme)
{
    const auto shape = box();
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_EQ(S_OK, shape->get_TextFrame(frame.put()));
    frame->get_TextRange(text.put());
    text->put_Text(zbase::tv_bstr(u"our pages").get());
    text->Select();
    ASSERT_EQ(S_OK, run(Link, [](QDialog *dialog) {
        find<QPushButton>(dialog, "Existing File or\nWeb Page")->click();
        for (QLineEdit *edit : dialog->findChildren<QLineEdit *>()) {
            if (edit->placeholderText() == "https://")
                edit->setText("www.example.org");
        }
        find<QPushButton>(dialog, "OK")->click();
    }));
    text->Select();
    const auto look = [&] {
        tv_stdptr<vynoldapi::ActionSettings> settings;
        tv_stdptr<vynoldapi::ActionSetting> setting;
        tv_stdptr<vynoldapi::Hyperlink> link;
        int32_t color = 0, underline = 0;
        text->get_ActionSettings(settings.put());
        settings->Item(1, setting.put());
        setting->get_Hyperlink(link.put());
        link->get_HlinkColor(&color);
        link->get_HlinkUnderline(&underline);
        // The cast to unsigned makes a colour of -1, which means that the link has none of its
        // own, appear as "ffffffff". The underline stays signed, so there the same state reads
        // "-1".
        return QStringLiteral("%1 %2").arg(uint(color), 0, 16).arg(underline);
    };
    const auto themeColor = [this] {
        return slides()->item(0)->getThemeAgent()->colorScheme()->getColor(drawing::Color::Hyperlink).toRgb().name();
    };
    const auto choose = [](const char *button) {
        return [=](QDialog *dialog) {
            dialog->findChild<KColorCombobox *>()->setCurrentColor(QColor(0x11, 0x22, 0x33), true);
            find<QRadioButton>(dialog, "Link Without Underline")->setChecked(true);
            find<QPushButton>(dialog, button)->click();
        };
    };
    const QString usual = themeColor();
    ASSERT_EQ(S_OK, run(HyperlinkColor, choose("Apply To Current")));
    // The API has red in the lowest byte, so the colour 11 22 33 reads 332211 here, while name()
    // in themeColor() gives "#112233". The 0 stands for a link without underline. The theme must
    // be as before, since the colour was for this link alone.
    EXPECT_EQ(look(), "332211 0");
    EXPECT_EQ(themeColor(), usual);

    // With the caret in it, too, it keeps them with another text, and its own dialog leads to them.
    tv_stdptr<vynoldapi::TextRange> caret;
    // A range without characters is a caret. The link command must then take the whole link around
    // it and not just the spot.
    text->Characters(4, 0, caret.put());
    caret->Select();
    // Fetches the range from the frame again, because the old one was made for the text before it
    // was replaced and that had another length.
    const auto selectAll = [&] {
        frame->get_TextRange(text.put());
        text->Select();
    };
    ASSERT_EQ(S_OK, run(Link, [](QDialog *dialog) {
        // Only direct children of the dialog are searched, which leads to the line for the
        // displayed text. The edit for the address lies deeper and would otherwise be a candidate,
        // too.
        dialog->findChild<QLineEdit *>({}, Qt::FindDirectChildrenOnly)->setText("all our pages");
        find<QPushButton>(dialog, "OK")->click();
    }));
    selectAll();
    zbase::tv_bstr written;
    text->get_Text(written.put());
    EXPECT_EQ(written.toQString(), "all our pages");
    EXPECT_EQ(look(), "332211 0");
    const KDialogScript link = [](QDialog *dialog) {
        find<QPushButton>(dialog, "Hyperlink Color...")->click();
        find<QPushButton>(dialog, "OK")->click();
    };
    const KDialogScript underline = [](QDialog *dialog) {
        // Changes the underline and leaves the colour alone, so the link must keep 332211 and go
        // from 0 to 1.
        find<QRadioButton>(dialog, "Link Underlined")->setChecked(true);
        find<QPushButton>(dialog, "Apply To Current")->click();
    };
    prepareTestAnswers({ QVariant::fromValue(link), QVariant::fromValue(underline) });
    ASSERT_EQ(S_OK, run(Link));
    EXPECT_EQ(look(), "332211 1");
    // The colour dialog ran inside the link dialog, yet one undo must be enough to bring back the
    // look from before both.
    second->undo().Undo(0, 1);
    EXPECT_EQ(look(), "332211 0");
    ASSERT_EQ(S_OK, run(HyperlinkColor, choose("Apply To All")));
    // With "Apply To All" the link gives up its own colour and underline and follows the theme,
    // which now has the chosen ones.
    EXPECT_EQ(look(), "ffffffff -1");
    EXPECT_EQ(themeColor(), "#112233");
    EXPECT_EQ(slides()->item(0)->getThemeAgent()->hyperlinkScheme()->underline(), drawing::ThemeHyperlinkScheme::NotUnderlined);
    second->undo().Undo(0, 1);
    // A single undo has to restore both the link's own look and the colour of the theme, as the
    // command changed them together.
    EXPECT_EQ(look() + themeColor(), "332211 0" + usual);
}
