/*
 * Lets people choose which date, number, header and footer slides, notes and handouts show. User
 * data names the pages; dialogUserdataChanged() reads their settings into the two tabs and marks
 * where several slides differ. Apply writes only what was touched to the given pages, whereas
 * Apply to All writes the whole tab to the masters. After writing, people are told which pages
 * have no place for a part that was switched on.
 */
#include "vyn/ui/dialogs/insert/header_footer_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/base/ptr.h"
#include "core/runtime/name_list.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/dialogs/insert/header_footer_page.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

#include <algorithm>

using zbase::tv_stdptr;

// Gives an empty pointer without a page. read(), compare() and write() of the tabs check for that,
// so callers pass the result on as it is.
static tv_stdptr<IHeaderFooter> settingsOf(ISlideBase *page)
{
    tv_stdptr<IHeaderFooter> settings;
    if (page)
        page->getHeadersFooters(settings.put());
    return settings;
}

KxHeaderFooterDlg::KxHeaderFooterDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_tabs(new QTabWidget)
    , m_slide(new KHeaderFooterPage(false, tr("Include on slide"), tr("Slide &number")))
    , m_notes(new KHeaderFooterPage(true, tr("Include on page"), tr("&Page number")))
    , m_notOnTitle(new QCheckBox(tr("Do not show on title &slide")))
{
    setWindowTitle(tr("Header and Footer"));
    setWndClassName(this, "KxHeaderFooterDlg");
    m_slide->addBelowPreview(m_notOnTitle);
    m_tabs->addTab(m_slide, tr("Slide"));
    m_tabs->addTab(m_notes, tr("Notes and Handouts"));
    registerPageControl(m_tabs);
    // Both apply buttons have AcceptRole, so the accepted signal couldn't tell them apart. That is
    // why each button's own click is connected and accepted is not.
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    m_all = buttons->addButton(tr("Appl&y to All"), QDialogButtonBox::AcceptRole);
    m_apply = buttons->addButton(tr("&Apply"), QDialogButtonBox::AcceptRole);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_tabs);
    layout->addWidget(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize); // dates and languages differ in length
    m_all->setDefault(true);
    connect(m_tabs, &QTabWidget::currentChanged, this, &KxHeaderFooterDlg::updateButtons);
    connect(m_apply, &QPushButton::clicked, this, &KxHeaderFooterDlg::apply);
    connect(m_all, &QPushButton::clicked, this, &KxHeaderFooterDlg::applyToAll);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxHeaderFooterDlg::reject);
}

IPresentation *KxHeaderFooterDlg::presentation() const
{
    // The first page decides, or the notes page when the list is empty. Without user data or a
    // page there is no presentation.
    const HeaderFooterPages *shown = pages();
    ISlideBase *page = !shown ? nullptr : shown->pages.empty() ? shown->notes : shown->pages.front();
    return page ? page->getPresentation() : nullptr;
}

void KxHeaderFooterDlg::updateButtons()
{
    const HeaderFooterPages *shown = pages();
    // Notes and handouts are always meant all together.
    m_apply->setVisible(m_tabs->currentWidget() == m_slide && shown && !shown->pages.empty());
}

void KxHeaderFooterDlg::dialogUserdataChanged()
{
    const HeaderFooterPages *shown = pages();
    auto *own = dynamic_cast<KPresentation *>(presentation());
    if (!own)
        return;
    // User data can't be null from here on, as presentation() would have found nothing without it.
    // If only notes were given, the slide tab reads the first master.
    ISlideBase *page = shown->pages.empty() ? own->designs()->masterItem(0) : shown->pages.front();
    // Title slides that are to stay empty can't say what the others show, and Apply to All would take it from them.
    const auto pageFor = [own](ISlideBase *asked) {
        if (own->headerFooterOnTitleSlide() || !isTitleSlide(asked))
            return asked;
        const std::vector<ISlide *> slides = slidesOf(own);
        // Takes the first slide in order that has the same master and isn't a title slide. If
        // slides 1 and 4 are title slides and 2 and 3 are not, all of one master, asking for 4
        // gives 2. With no such slide the master itself answers.
        const auto other = std::find_if(slides.begin(), slides.end(), [asked](ISlide *slide) { return !isTitleSlide(slide) && masterOf(slide) == masterOf(asked); });
        return other == slides.end() ? static_cast<ISlideBase *>(masterOf(asked)) : *other;
    };
    m_readSlide = pageFor(page);
    // The settings may come from another slide, but the preview still shows the page that was
    // asked for.
    m_slide->read(settingsOf(m_readSlide).get(), page);
    for (ISlideBase *other : shown->pages)
        m_slide->compare(settingsOf(pageFor(other)).get());
    m_notOnTitle->setChecked(!own->headerFooterOnTitleSlide());
    ISlideBase *notesMaster = own->notesMaster();
    m_readNotes = shown->notes ? shown->notes : notesMaster;
    // One tab serves notes and handouts, so the handout master comes along as a second source for
    // parts that the first doesn't show.
    m_notes->read(settingsOf(m_readNotes).get(), notesMaster, settingsOf(own->handoutMaster()).get());
    // False selects tab 0, Slide, and true selects tab 1, Notes and Handouts.
    m_tabs->setCurrentIndex(shown->startsWithNotes);
    // Needed although currentChanged is connected: no signal comes if the wanted tab is already
    // the current one.
    updateButtons();
}

/// Of the whole presentation; slides that have such a layout lose what they show.
static void hideOnTitleSlides(ISlideBase *page, bool hide)
{
    IKDocument *document = documentOf(page->getShapeTree());
    tv_stdptr<vynoldapi::HeadersFooters> all;
    if (document && SUCCEEDED(createHeadersFootersObject(document, { PageRef(page) }, all.put())))
        all->put_DisplayOnTitleSlide(hide ? oldapi::zavFalse : oldapi::zavTrue);
}

void KxHeaderFooterDlg::tellWhatIsMissing(const KHeaderFooterPage *tab, std::vector<ISlideBase *> pages)
{
    // The list is a copy, so the caller's stays whole. withoutPlace() needs pages that aren't
    // null, and title slides that are to show nothing can't lack a place.
    pages.erase(std::remove_if(pages.begin(), pages.end(),
                    [this](ISlideBase *page) { return !page || (m_notOnTitle->isChecked() && isTitleSlide(page)); }),
        pages.end());
    const QStringList missing = tab->withoutPlace(pages);
    if (!missing.isEmpty()) {
        KxApplication::messageBox(withNames(tr("Not everything can be shown, as these slides or masters have no place for it:\n\n%1\n\nTo make one, choose the master in the View tab, click the layout, and tick it there. Then apply this again."),
                                      {}, { missing.join(QLatin1Char('\n')) }), BoxInformation);
    }
}

void KxHeaderFooterDlg::apply()
{
    // Takes the first page without asking, relying on updateButtons() to offer Apply only when
    // there are pages. The date language is checked only if that page is a slide; a master or
    // layout may change it.
    const QString language = pages()->pages.front()->getCategory() == CategorySlide ? m_slide->languageLeft() : QString();
    if (!language.isEmpty()) {
        KxApplication::messageBox(withNames(tr("You cannot use a date format in a different language than the slide master. The current date on the master is formatted for %1. To change the master, click Apply to All instead of Apply."), {}, { language }), BoxInformation);
        // The dialog stays open with nothing written, so that Apply to All can still be clicked.
        return;
    }
    for (ISlideBase *page : pages()->pages)
        m_slide->write(settingsOf(page).get(), true); // slides may differ in the rest
    // A loop of its own, so that aligning starts when all pages have their new settings.
    for (ISlideBase *page : pages()->pages)
        alignFields(page, m_readSlide);
    tellWhatIsMissing(m_slide, pages()->pages);
    // Comes after the writing, because it takes from title slides what they show, and the pages
    // just written may be such slides.
    if (!pages()->pages.empty())
        hideOnTitleSlides(pages()->pages.front(), m_notOnTitle->isChecked());
    accept();
}

static void writeToAll(const KHeaderFooterPage *choice, ISlideBase *read, const std::vector<ISlideBase *> &masters)
{
    // A master that doesn't exist is passed over: write() returns on empty settings, and the other
    // calls are guarded.
    for (ISlideBase *master : masters) {
        choice->write(settingsOf(master).get());
        if (master && choice->alignsNumbers())
            alignSlideNumbers(master);
    }
    for (ISlideBase *master : masters) {
        if (master)
            alignFields(master, read);
    }
}

void KxHeaderFooterDlg::applyToAll()
{
    auto *own = dynamic_cast<KPresentation *>(presentation());
    if (own && m_tabs->currentWidget() == m_notes) {
        const std::vector<ISlideBase *> masters { own->handoutMaster(), own->notesMaster() };
        writeToAll(m_notes, m_readNotes, masters);
        tellWhatIsMissing(m_notes, masters);
    } else if (own) {
        // Only the masters are written here. The slides are gathered just to tell which of them
        // have no place for a part.
        std::vector<ISlideBase *> masters, slides;
        // A null item marks the end of the masters, and likewise of the slides below.
        for (int i = 0; IMaster *master = own->designs()->masterItem(i); ++i)
            masters.push_back(master);
        writeToAll(m_slide, m_readSlide, masters);
        for (int i = 0; ISlide *slide = own->slides()->item(i); ++i)
            slides.push_back(slide);
        tellWhatIsMissing(m_slide, slides);
        // One master is enough to reach the setting, as it belongs to the whole presentation.
        if (IMaster *first = own->designs()->masterItem(0))
            hideOnTitleSlides(first, m_notOnTitle->isChecked());
    }
    accept();
}
