// Dialogs that a running show opens.
#include "core/app/application/application.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/runtime/product.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/commands/show/show.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/dialogs/dialogs.h"
#include "vyn/ui/dialogs/title_list.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QGuiApplication>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QStyle>

namespace {

/// What was drawn over the slides is kept or not.
class KxSaveInkDlg : public KxShellDialog {
public:
    // Both buttons end the dialog through done() with a number of their own, so the result tells
    // Keep (6) from Discard (7) and isn't the usual accepted or rejected.
    explicit KxSaveInkDlg(QWidget *parent)
        : KxShellDialog(parent)
    {
        setWndClassName(this, "KxSaveInkDlg");
        setWindowTitle(zrt::product::name());
        auto *icon = new QLabel(this);
        const int size = style()->pixelMetric(QStyle::PM_MessageBoxIconSize);
        icon->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxInformation).pixmap(size));
        auto *grid = new QGridLayout(this);
        grid->addWidget(icon, 0, 0);
        grid->addWidget(new QLabel(QCoreApplication::translate("KxDlgSaveInk", "Do you want to keep your ink annotations?"), this), 0, 1);
        grid->setColumnStretch(1, 1);
        auto *buttons = new QDialogButtonBox(this);
        // The inner lambda copies the answer, since it runs on a click, long after this one and
        // its parameters are gone.
        const auto add = [&](const char *name, int answer) {
            auto *button = buttons->addButton(QCoreApplication::translate("KxDlgSaveInk", name), QDialogButtonBox::ActionRole);
            connect(button, &QPushButton::clicked, this, [this, answer] { done(answer); });
            return button;
        };
        // Enter keeps the ink, just as Escape does through reject().
        add("&Keep", Keep)->setDefault(true);
        add("&Discard", Discard);
        grid->addWidget(buttons, 1, 0, 1, 2);
    }
    int dialogType() const override { return SaveInkDialog; }
    /// Who leaves a show presses Escape once too often: what was kept can be undone, what was dropped is gone.
    void reject() override { done(Keep); }

private:
    static constexpr int Keep = 6, Discard = 7;
};

/// Keys and clicks of a show.
class KxSlideShowHelpDlg : public KxShellDialog {
public:
    explicit KxSlideShowHelpDlg(QWidget *parent)
        : KxShellDialog(parent)
    {
        // The texts are keys for translate(), which looks them up when the rows are built. Whoever
        // changes a wording here must change it in the translations, too, or the English text
        // appears. The table only describes the keys; nothing is bound to them here.
        static constexpr std::pair<const char *, const char *> rows[] = {
            { "Left click, space, 'N', right or down arrow enter, or page down", "Advance to the next slide" },
            { "Backspace, 'P', left or up arrow, or page up", "Return to the previous slide" },
            { "Number followed by Enter", "Go to that slide" },
            { "Press Esc", "End of the slide show" },
            { "1+Enter", "Return to the first slide" },
            { "Ctrl+S", "All Slides" },
            { "Right click, or Shift+F10", "Shortcut menu" },
            { "'B' or '.', 'W' or ','", "Black or white screen" },
            { "Ctrl+P, Ctrl+I, Ctrl+L", "Pen, highlighter, laser pointer" },
            { "Ctrl+E, 'E'", "Eraser, erase all ink on the slide" },
            { "'H'", "Go to the next slide, even if it is hidden" },
            { "'S'", "Stop or go on with an automatic show" },
            { "Alt+P", "Play or pause a video or sound" },
            { "Tab, then Enter", "Click a link or button on the slide" },
        };
        setWndClassName(this, "KxSlideShowHelpDlg");
        setWindowTitle(QCoreApplication::translate("KxDlgSlideShowHelp", "Slide Show Help"));
        auto *column = new QVBoxLayout(this);
        // The window takes exactly the size its contents need and can't be resized.
        column->setSizeConstraint(QLayout::SetFixedSize);
        auto *box = new QGroupBox(QCoreApplication::translate("KxDlgSlideShowHelp", "During the slide show:"), this);
        box->setFlat(true);
        auto *grid = new QGridLayout(box);
        grid->setHorizontalSpacing(30);
        grid->setVerticalSpacing(10);
        int row = 0;
        QStringList spoken;
        for (const auto &entry : rows) {
            auto *keys = new QLabel(QCoreApplication::translate("KxDlgSlideShowHelp", entry.first), box);
            keys->setWordWrap(true);
            keys->setMinimumWidth(230);
            grid->addWidget(keys, row, 0);
            auto *effect = new QLabel(QCoreApplication::translate("KxDlgSlideShowHelp", entry.second), box);
            // The row counter moves on only here, after both labels of the entry have got the same
            // row.
            grid->addWidget(effect, row++, 1);
            spoken.append(keys->text() + QLatin1String(": ") + effect->text());
        }
        setAccessibleDescription(spoken.join(QLatin1Char('\n'))); // readers pass over what stands in a group
        column->addWidget(box);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok, this);
        buttons->setCenterButtons(true);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    }
    int dialogType() const override { return ShowHelpDialog; }
};

/// Slides by their titles, to go to one: those that the show plays, or all.
class KxBrowseSlidesDlg : public KxShellDialog {
public:
    explicit KxBrowseSlidesDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_range(new QComboBox(this))
        , m_list(new TitleList(this))
    {
        setWndClassName(this, "KxBrowseSlidesDlg");
        setWindowTitle(QCoreApplication::translate("KxDlgBrowseSlides", "Slides Roaming"));
        auto *column = new QVBoxLayout(this);
        // The buddy lets the underlined letter of the label move the focus to the field, which has
        // no text of its own to carry one.
        const auto add = [&](const char *name, QWidget *field) {
            auto *label = new QLabel(QCoreApplication::translate("KxDlgBrowseSlides", name), this);
            label->setBuddy(field);
            column->addWidget(label);
            column->addWidget(field);
        };
        add("&Show:", m_range);
        add("S&lide titles:", m_list);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
        buttons->addButton(QCoreApplication::translate("KxDlgBrowseSlides", "&Go To"), QDialogButtonBox::AcceptRole)->setDefault(true);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] { accept(); });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(m_list, &QListWidget::itemDoubleClicked, this, [this] { accept(); });
        // fill() needs m_played and m_presentation, which dialogUpdate() sets; the constructor
        // therefore adds nothing to the box.
        connect(m_range, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { fill(); });
        resize(330, 420);
        m_list->setFocus();
    }
    int dialogType() const override { return BrowseSlidesDialog; }
    // Takes the running show from the object of the dialog and fills both fields. The presentation
    // is found through slide 0 of the show, so without that slide the dialog fails.
    HRESULT dialogUpdate() override
    {
        const auto view = zbase::queryInterface<IKShowProgress>(objParam());
        zbase::tv_stdptr<ISlide> first;
        if (!view || FAILED(view->GetShowSlides(m_played.put())) || FAILED(m_played->GetSlide(0, first.put())))
            return E_FAIL;
        m_presentation = first->getPresentation();
        const int range = m_played->GetRange();
        // The first item added to an empty box becomes the current one and would already call
        // fill(). With the signal held back, the list is filled once, at the end.
        const QSignalBlocker quiet(m_range);
        m_range->clear();
        m_range->addItem(QCoreApplication::translate("KxBrowseSlidesDlg", "All Slides"));
        // The last number is reckoned from the count, as the slides of such a range follow one
        // another: if the first has number 3 and 5 are played, 3 + 5 - 1 gives "Slide 3 .. 7".
        if (range == IKShowSlides::SomeSlides)
            m_range->addItem(QCoreApplication::translate("KxBrowseSlidesDlg", "Slide %1 .. %2").arg(number(first.get())).arg(number(first.get()) + m_played->GetCount() - 1));
        else if (range == IKShowSlides::NamedShow)
            m_range->addItem(QCoreApplication::translate("KxBrowseSlidesDlg", "Custom Slide Shows"));
        // The last item is what the show plays, if that is less than all. With "All Slides" alone
        // there is nothing to choose, and the box is disabled.
        m_range->setCurrentIndex(m_range->count() - 1);
        m_range->setEnabled(m_range->count() > 1);
        fill();
        return S_OK;
    }
    void accept() override
    {
        // Packs the answer into one int: the range in the upper 16 bits, the row counted from 1 in
        // the lower ones. The fifth row of all slides gives AllSlides << 16 | 5; without a current
        // row the lower half is 0. The row is a place in the list shown, not a slide number.
        // Without user data the choice isn't reported.
        if (auto *choice = static_cast<int *>(userData()))
            *choice = (m_range->currentIndex() ? m_played->GetRange() : int(IKShowSlides::AllSlides)) << 16 | (m_list->currentRow() + 1);
        KxShellDialog::accept();
    }

private:
    // The number as the user sees it, which depends on the page setup: if the first slide has
    // number 5, the one at index 2 has 7.
    int number(ISlide *slide) const
    {
        int first = 1, index = 0;
        m_presentation->pageSetup()->getFirstSlideNumber(&first);
        m_presentation->slides()->indexOf(slide, &index);
        return first + index;
    }
    void add(ISlide *slide)
    {
        // A title of 34 characters stays whole; one of 35 becomes 32 and three dots. At least
        // three characters are dropped, so the dots never make a title longer than it was.
        constexpr int Longest = 34, Kept = 32;
        QString title = getSlideTitleText(slide);
        if (title.isEmpty())
            title = QCoreApplication::translate("KxBrowseSlidesDlg", "Slide %1").arg(number(slide));
        else if (title.size() > Longest)
            title = title.left(Kept) + QLatin1String("...");
        // The number is the row in this list, also for a custom show. The third row reads "3.
        // Title", or "(3)Title" if the slide is hidden. The title is added after arg(), so that a
        // "%1" in it stays as it is.
        m_list->addItem((slide->isHidden() ? QStringLiteral("(%1)") : QStringLiteral("%1. ")).arg(m_list->count() + 1) + title);
    }
    void fill()
    {
        m_list->clear();
        int count = 0;
        m_presentation->slides()->getCount(&count);
        const bool isAll = m_range->currentIndex() == 0;
        // All slides come from the presentation, the others from the show in the order it plays
        // them. A played slide that can't be got is left out.
        for (int i = 0; i < (isAll ? count : m_played->GetCount()); ++i) {
            zbase::tv_stdptr<ISlide> slide(isAll ? m_presentation->slides()->item(i) : nullptr);
            if (isAll || SUCCEEDED(m_played->GetSlide(i, slide.put())))
                add(slide.get());
        }
        const auto *row = static_cast<int *>(userData());
        // On the way in, the user data holds the row to select, counted from 0; accept() later
        // writes its packed answer over it. A row beyond the end gives the last one: 12 with 8
        // rows becomes 7. A change of range applies the same wish again.
        m_list->setCurrentRow(row ? qBound(0, *row, m_list->count() - 1) : 0);
    }

    // Row 0 means all slides, row 1, if there is one, what the show plays. fill() and accept()
    // rely on this order.
    QComboBox *m_range;
    QListWidget *m_list;
    zbase::tv_stdptr<IKShowSlides> m_played;
    IPresentation *m_presentation = nullptr;
};

}

// The dialog classes stay in the unnamed namespace; callers get them only through these functions
// and know just the interface.
IShellDialogInit *makeSaveInkDialog(QWidget *parent)
{
    return new KxSaveInkDlg(parent);
}

IShellDialogInit *makeShowHelpDialog(QWidget *parent)
{
    return new KxSlideShowHelpDlg(parent);
}

IShellDialogInit *makeBrowseSlidesDialog(QWidget *parent)
{
    return new KxBrowseSlidesDlg(parent);
}
