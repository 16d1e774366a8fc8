// Dialogs that a running show opens.
#include "core/app/application/application.h"
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/commands/show/show.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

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

template <class Dialog> IShellDialogInit *create(QWidget *parent)
{
    return new Dialog(parent);
}

QString text(const char *context, const char *source)
{
    return QCoreApplication::translate(context, source);
}

/// What was drawn over the slides is kept or not.
class KxSaveInkDlg : public KxShellDialog {
public:
    explicit KxSaveInkDlg(QWidget *parent)
        : KxShellDialog(parent)
    {
        constexpr int Keep = 6, Discard = 7;
        setWndClassName(this, "KxSaveInkDlg");
        setWindowTitle(QGuiApplication::applicationDisplayName());
        auto *icon = new QLabel(this);
        const int size = style()->pixelMetric(QStyle::PM_MessageBoxIconSize);
        icon->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxInformation).pixmap(size));
        auto *grid = new QGridLayout(this);
        grid->addWidget(icon, 0, 0);
        grid->addWidget(new QLabel(text("KxDlgSaveInk", "Do you want to keep your ink annotations?"), this), 0, 1);
        grid->setColumnStretch(1, 1);
        auto *buttons = new QDialogButtonBox(this);
        const auto add = [&](const char *name, int answer) {
            auto *button = buttons->addButton(text("KxDlgSaveInk", name), QDialogButtonBox::ActionRole);
            connect(button, &QPushButton::clicked, this, [this, answer] { done(answer); });
            return button;
        };
        add("&Keep", Keep)->setDefault(true);
        add("&Discard", Discard);
        grid->addWidget(buttons, 1, 0, 1, 2);
    }
    int dialogType() const override { return SaveInkDialog; }
};

/// Keys and clicks of a show.
class KxSlideShowHelpDlg : public KxShellDialog {
public:
    explicit KxSlideShowHelpDlg(QWidget *parent)
        : KxShellDialog(parent)
    {
        static constexpr std::pair<const char *, const char *> rows[] = {
            { "Left click, space, 'N', right or down arrow enter, or page down", "Advance to the next slide" },
            { "Backspace, 'P', left or up arrow, or page up", "Return to the previous slide" },
            { "Number followed by Enter", "Go to that slide" },
            { "Press Esc", "End of the slide show" },
            { "1+Enter", "Return to the first slide" },
            { "Right click, or Shift+F10", "Shortcut menu" },
            { "'B' or '.', 'W' or ','", "Black or white screen" },
            { "Ctrl+P, Ctrl+I, Ctrl+L", "Pen, highlighter, laser pointer" },
            { "Ctrl+E, 'E'", "Eraser, erase all ink on the slide" },
            { "'H'", "Go to the next slide, even if it is hidden" },
            { "'S'", "Stop or go on with an automatic show" },
        };
        setWndClassName(this, "KxSlideShowHelpDlg");
        setWindowTitle(text("KxDlgSlideShowHelp", "Slide Show Help"));
        auto *column = new QVBoxLayout(this);
        column->setSizeConstraint(QLayout::SetFixedSize);
        auto *box = new QGroupBox(text("KxDlgSlideShowHelp", "During the slide show:"), this);
        box->setFlat(true);
        auto *grid = new QGridLayout(box);
        grid->setHorizontalSpacing(30);
        grid->setVerticalSpacing(10);
        int row = 0;
        for (const auto &entry : rows) {
            auto *keys = new QLabel(text("KxDlgSlideShowHelp", entry.first), box);
            keys->setWordWrap(true);
            keys->setMinimumWidth(230);
            grid->addWidget(keys, row, 0);
            grid->addWidget(new QLabel(text("KxDlgSlideShowHelp", entry.second), box), row++, 1);
        }
        column->addWidget(box);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok, this);
        buttons->setCenterButtons(true);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    }
    int dialogType() const override { return ShowHelpDialog; }
};

/// All slides by their titles, to go to one.
class KxBrowseSlidesDlg : public KxShellDialog {
public:
    explicit KxBrowseSlidesDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_list(new QListWidget(this))
    {
        setWndClassName(this, "KxBrowseSlidesDlg");
        setWindowTitle(text("KxDlgBrowseSlides", "Slides Roaming"));
        auto *label = new QLabel(text("KxDlgBrowseSlides", "S&lide titles:"), this);
        label->setBuddy(m_list);
        auto *column = new QVBoxLayout(this);
        column->addWidget(label);
        column->addWidget(m_list);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
        buttons->addButton(text("KxDlgBrowseSlides", "&Go To"), QDialogButtonBox::AcceptRole)->setDefault(true);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] { accept(); });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(m_list, &QListWidget::itemDoubleClicked, this, [this] { accept(); });
        resize(330, 420);
        m_list->setFocus();
    }
    int dialogType() const override { return BrowseSlidesDialog; }
    HRESULT dialogUpdate() override
    {
        const auto view = zbase::queryInterface<IKVynView>(objParam());
        zbase::tv_stdptr<IUnknown> shown;
        if (!view || FAILED(view->GetShownSlide(shown.put())))
            return E_FAIL;
        ISlides *slides = zbase::queryInterface<ISlide>(shown.get())->getPresentation()->slides();
        int count = 0;
        slides->getCount(&count);
        m_list->clear();
        for (int i = 0; i < count; ++i) {
            constexpr int Longest = 34, Kept = 32;
            QString title = slideTitleText(slides->item(i)).simplified();
            if (title.isEmpty())
                title = text("KxBrowseSlidesDlg", "Slide %1").arg(i + 1);
            else if (title.size() > Longest)
                title = title.left(Kept) + QLatin1String("...");
            m_list->addItem((slides->item(i)->isHidden() ? QStringLiteral("(%1) ") : QStringLiteral("%1. ")).arg(i + 1) + title);
        }
        if (const auto *index = static_cast<int *>(userData()))
            m_list->setCurrentRow(*index);
        return S_OK;
    }
    void accept() override
    {
        if (auto *index = static_cast<int *>(userData()))
            *index = m_list->currentRow();
        KxShellDialog::accept();
    }

private:
    QListWidget *m_list;
};

const bool s_registered = [] {
    KxShellDialogFactory::registerDialog(SaveInkDialog, create<KxSaveInkDlg>);
    KxShellDialogFactory::registerDialog(ShowHelpDialog, create<KxSlideShowHelpDlg>);
    KxShellDialogFactory::registerDialog(BrowseSlidesDialog, create<KxBrowseSlidesDlg>);
    return true;
}();

}
