// Which slide people are at, on the status bar.
#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window/main_window.h"
#include "core/drawing/data_mgr.h"
#include "core/layer/application.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/ui/statusbar/arrow_widget.h"
#include "vyn/ui/statusbar/shown_window.h"
#include "vyn/view/panes/print_preview_pane.h"

#include <QCoreApplication>

namespace {

/// Shown to each user once.
const QString kThemeTip = QStringLiteral("zaivyn/changeThemeTipShow");

// Names the views that need no number. The texts are static because callers get a pointer to them;
// null tells update() to build a text with a slide or page number, or to take the general one.
const NamedText *nameOfView(int viewType)
{
    static const NamedText master { "Slide Master" };
    static const NamedText handout { "Handout Master" };
    static const NamedText notes { "Notes Master" };
    static const NamedText sorter { "Slide Sorter" };
    switch (viewType) {
    case ViewType::SlideMaster:
    case ViewType::MasterThumbnails: return &master;
    case ViewType::HandoutMaster: return &handout;
    case ViewType::NotesMaster: return &notes;
    case ViewType::SlideSorter: return &sorter;
    default: return nullptr;
    }
}

/// "Slide 3 / 12"; with other numbers than from 1, also which ones there are. Several selected slides are counted.
QString describeSlide(IKWindow *window, int viewType)
{
    static const NamedText slide { "Slide" };
    static const NamedText notesPage { "Notes Page" };
    auto *document = dynamic_cast<VynDocumentLayer *>(window->GetPresentation()->GetDocumentLayer());
    zbase::tv_stdptr<vynoldapi::Selection> selection;
    const auto automation = zbase::queryInterface<vynoldapi::DocumentWindow>(window);
    if (automation)
        automation->get_Selection(selection.put());
    const auto info = selection.query<IKSelectionInfo>();
    // Stays 0 without a document layer. The check of count below therefore also protects the later
    // use of document.
    const int count = document ? document->getSlideCount(CategorySlide) : 0;
    const std::vector<ISlide *> selected = info ? info->GetSelectedSlides() : std::vector<ISlide *>();
    zbase::tv_stdptr<ISlide> shown;
    // Comes before the displayed slide is asked for, since with several selected no single number
    // would be right.
    if (selected.size() > 1)
        return QCoreApplication::translate("KxVynStatusInfoCommand", "%1 of %2 slides selected").arg(selected.size()).arg(count);
    // Falls back to the bare word if there is no selection, no slide or none displayed, for
    // example in an empty presentation.
    if (!info || !count || info->GetDisplayedSlide(shown.put()) != S_OK)
        return slide.text();
    // The index counts from 0, and first keeps 1 unless the page setup gives another number. With
    // index 2 of 12 slides the text is "Slide 3 / 12"; if numbering starts at 5, it is "Slide 7 /
    // 5 .. 16", as 2 + 5 = 7 and 5 + 12 - 1 = 16.
    int index = 0, first = 1;
    shown->getIndex(&index);
    document->getPresentation()->pageSetup()->getFirstSlideNumber(&first);
    const QString name = (viewType == ViewType::NotesPage ? notesPage : slide).text();
    return first == 1
        ? QStringLiteral("%1 %2 / %3").arg(name).arg(index + 1).arg(count)
        : QStringLiteral("%1 %2 / %3 .. %4").arg(name).arg(index + first).arg(first).arg(first + count - 1);
}

/// Whoever reads a show is at a slide of that.
QString describeReading(IKWindow *window)
{
    auto *document = dynamic_cast<IKVynWindow *>(window);
    IKVynView *pane = document ? document->GetPaneByKind(ReadingView) : nullptr;
    zbase::tv_stdptr<IKShowProgress> show;
    zbase::tv_stdptr<IKShowSlides> slides;
    const QString name = NamedText("Slide").text();
    // Each step needs the one before, so the first that fails leaves the bare word. An index at or
    // beyond the count does so too: of 12 slides, index 11 gives "12 / 12", while index 12 gives
    // no number.
    if (!pane || FAILED(pane->QueryService(iidOf<IKShowProgress>(), show.putVoid())) || !show
        || FAILED(show->GetShowSlides(slides.put())) || show->GetIndex() >= slides->GetCount())
        return name;
    return QStringLiteral("%1 %2 / %3").arg(name).arg(show->GetIndex() + 1).arg(slides->GetCount());
}

QString describePreview(IKWindow *window)
{
    auto *document = dynamic_cast<IKVynWindow *>(window);
    IKVynView *pane = document ? document->GetPaneByKind(PrintPreviewView) : nullptr;
    zbase::tv_stdptr<IPrintPreviewInfo> pages;
    if (!pane || FAILED(pane->QueryService(iidOf<IPrintPreviewInfo>(), pages.putVoid())) || !pages)
        return {};
    // The current page counts from 0, so page 0 of 4 is shown as "Page 1 of 4".
    return QCoreApplication::translate("KxVynStatusInfoCommand", "Page %1 of %2").arg(pages->GetCurrentPage() + 1).arg(pages->GetPageCount());
}

class KxVynStatusInfoCommand : public KStatusItemCommand {
public:
    using KStatusItemCommand::KStatusItemCommand;

    void update() override
    {
        IKWindow *window = shownWindow(this);
        const auto automation = zbase::queryInterface<vynoldapi::DocumentWindow>(window);
        // Without a document the item hides here and the method returns below. So the functions
        // that describe the view can rely on a window that isn't null.
        setVisible(bool(automation));
        int32_t type = 0;
        if (!automation || FAILED(automation->get_ViewType(&type)))
            return;
        const NamedText *name = nameOfView(type);
        // Fixed names go first, then the two views with a pane of their own to ask. Everything
        // else, the normal view and the notes page included, is described by its slide.
        setText(name                           ? name->text()
                : type == ViewType::Reading      ? describeReading(window)
                : type == ViewType::PrintPreview ? describePreview(window)
                                                 : describeSlide(window, type));
    }
};

/// The design of the page that is edited. A click offers others.
class KxVynStatusDesignInfoCommand : public KStatusItemCommand {
public:
    using KStatusItemCommand::KStatusItemCommand;

    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *button = new KStatusButton(parent);
        button->setDefaultCommand(this);
        button->setButtonStyle(KToolButton::ShowText);
        button->setAccessibleDescription(tr("Theme"));
        KxSettings settings;
        // A missing setting counts as true, so a new user gets the tip. It is set to false as soon
        // as the bubble is made, not when it is seen, so that buttons created later, as in a
        // second window, don't repeat it.
        if (settings.value(kThemeTip, true).toBool()) {
            new ArrowWidget(button, tr("You can change the theme here"));
            settings.setValue(kThemeTip, false);
        }
        return button;
    }
    void update() override
    {
        const auto shown = selection::slide();
        ISlideBase *page = shown.get();
        // Slides that a service designed say so.
        const QString theme = beautify::SlideTags(dynamic_cast<ISlide *>(page)).value("ZAV_WM_SLIDE_THEME_NAME");
        // Climbs from the edited page to the one that follows no other, such as from a slide over
        // its layout to the master. Without a page the loop doesn't run, and the empty text hides
        // the item.
        for (ISlideBase *above = page; above; above = above->getFollowedSlide())
            page = above;
        const auto *master = dynamic_cast<IMaster *>(page);
        const WCHAR *name = nullptr;
        if (master)
            page->getName(&name);
        // A theme from the tags wins over the name of the master. That name serves as the key for
        // the translation, and Qt returns it unchanged if there is none, so names that people gave
        // appear as they are.
        const QString text = !theme.isEmpty() ? theme : name ? QCoreApplication::translate("Designs", QString::fromUtf16(name).toUtf8().constData()) : QString();
        constexpr int Longest = 24;
        setVisible(!text.isEmpty());
        // A name of 30 characters is cut to 24 and three dots; one of exactly 24 stays whole. The
        // detail below has the full name in either case.
        setText(text.size() > Longest ? text.left(Longest) + QStringLiteral("...") : text);
        setDetail(text.isEmpty() ? text : tr("Design: %1").arg(text));
    }
    void onTriggered() override
    {
        const KxMainWindow *window = mainWindow();
        // Finds the command by its name at each click and does nothing if there is no window or no
        // such command.
        if (KCommand *designs = window ? window->commands()->command(QStringLiteral("TpSlideDesign")) : nullptr)
            designs->trigger();
    }
};

const KCommandRegistration<KxVynStatusDesignInfoCommand, KxMainWindow> design(u"KxVynStatusDesignInfoCommand");
const KCommandRegistration<KxVynStatusInfoCommand, KxMainWindow> info(u"KxVynStatusInfoCommand");

}
