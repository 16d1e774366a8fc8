#include "vyn/ui/dialogs/print/print_panel.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/popup/popup.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/ui/dialogs/print/print_preview.h"
#include "vyn/ui/dialogs/print/slide_picker.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QSpinBox>

using zbase::tv_stdptr;

namespace {

struct Choice {
    int value;
    const char *name;
};

constexpr Choice kSheets[] = {
    { 1, QT_TRANSLATE_NOOP("KxPrintPanel", "Slides") },
    { 5, QT_TRANSLATE_NOOP("KxPrintPanel", "Notes pages") },
    { 6, QT_TRANSLATE_NOOP("KxPrintPanel", "Outline") },
    { 10, QT_TRANSLATE_NOOP("KxPrintPanel", "Handouts: 1 slide a page") },
    { 2, QT_TRANSLATE_NOOP("KxPrintPanel", "Handouts: 2 slides a page") },
    { 3, QT_TRANSLATE_NOOP("KxPrintPanel", "Handouts: 3 slides a page, with lines") },
    { 11, QT_TRANSLATE_NOOP("KxPrintPanel", "Handouts: 3 slides a page, with notes") },
    { 8, QT_TRANSLATE_NOOP("KxPrintPanel", "Handouts: 4 slides a page") },
    { 4, QT_TRANSLATE_NOOP("KxPrintPanel", "Handouts: 6 slides a page") },
    { 9, QT_TRANSLATE_NOOP("KxPrintPanel", "Handouts: 9 slides a page") },
};
constexpr Choice kRanges[] = {
    { IPrintOption::PrintAll, QT_TRANSLATE_NOOP("KxPrintPanel", "All slides") },
    { IPrintOption::PrintCurrent, QT_TRANSLATE_NOOP("KxPrintPanel", "Current slide") },
    { IPrintOption::PrintSelection, QT_TRANSLATE_NOOP("KxPrintPanel", "Selected slides") },
    { IPrintOption::PrintSlideRange, QT_TRANSLATE_NOOP("KxPrintPanel", "These slides:") },
};
constexpr Choice kOrders[] = {
    { IPrintOption::RowsFirst, QT_TRANSLATE_NOOP("KxPrintPanel", "Slides run across the page") },
    { IPrintOption::ColumnsFirst, QT_TRANSLATE_NOOP("KxPrintPanel", "Slides run down the page") },
};
constexpr Choice kOrientations[] = {
    { IPageSetup::Portrait, QT_TRANSLATE_NOOP("KxPrintPanel", "Upright paper") },
    { IPageSetup::Landscape, QT_TRANSLATE_NOOP("KxPrintPanel", "Wide paper") },
};
constexpr Choice kColors[] = {
    { 1, QT_TRANSLATE_NOOP("KxPrintPanel", "Colour") },
    { 2, QT_TRANSLATE_NOOP("KxPrintPanel", "Shades of grey") },
    { 3, QT_TRANSLATE_NOOP("KxPrintPanel", "Black and white") },
};
constexpr int ByHand = 0; // beside KDeviceMode::Duplex
constexpr int ShowName = Qt::UserRole + 1;
constexpr double TwipsPerPoint = 20;

template <size_t N> void fill(QComboBox *box, const Choice (&choices)[N])
{
    for (const Choice &choice : choices)
        box->addItem(KxPrintPanel::tr(choice.name), choice.value);
}

void choose(QComboBox *box, int value)
{
    box->setCurrentIndex(std::max(0, box->findData(value)));
}

const KCommandRegistration<KxVynRbFileMenuPrintPopupPaneCommand> s_command(u"KxVynRbFileMenuPrintPopupPaneCommand");

}

KxPrintPanel::KxPrintPanel(KVPresentation *presentation, QWidget *parent)
    : QWidget(parent)
    , m_presentation(presentation)
    , m_helper(presentation)
    , m_preview(new KPrintPreview(this))
{
    presentation->get_PrintOptions(m_options.put());
    presentation->coreDocument()->getPrintOptions(m_record.put());
    auto *title = new QLabel(tr("Print"), this);
    QFont large = title->font();
    large.setPointSizeF(large.pointSizeF() * 1.6);
    title->setFont(large);
    m_print = new QPushButton(tr("Print"), this);
    m_print->setObjectName(QStringLiteral("print"));
    m_print->setDefault(true);
    m_print->setMinimumHeight(px(34));

    auto *settings = new QWidget;
    auto *form = new QFormLayout(settings);
    form->setVerticalSpacing(px(8));
    form->setContentsMargins(0, 0, px(8), 0);
    makeControls(form);
    auto *scroll = new QScrollArea(this);
    scroll->setWidget(settings);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll->setMinimumWidth(px(350));
    scroll->viewport()->setAutoFillBackground(false);
    settings->setAutoFillBackground(false);

    auto *left = new QVBoxLayout;
    left->addWidget(title);
    left->addSpacing(px(10));
    left->addWidget(m_print);
    left->addSpacing(px(10));
    left->addWidget(scroll, 1);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(px(32), px(28), px(24), px(20));
    layout->setSpacing(px(24));
    layout->addLayout(left);
    layout->addWidget(m_preview, 1);

    fillPrinters();
    fillRanges();
    readOptions();
    readPrinter();
    applyOptions();
    for (QComboBox *box : { m_what, m_order, m_orientation, m_range, m_color, m_paper })
        connect(box, qOverload<int>(&QComboBox::activated), this, &KxPrintPanel::applyOptions);
    for (QCheckBox *box : { m_frame, m_fit, m_hidden })
        connect(box, &QCheckBox::clicked, this, &KxPrintPanel::applyOptions);
    connect(m_numbers, &QLineEdit::textEdited, this, &KxPrintPanel::applyOptions);
    connect(m_printer, qOverload<int>(&QComboBox::activated), this, [this] {
        readPrinter();
        applyOptions();
    });
    connect(m_copies, qOverload<int>(&QSpinBox::valueChanged), m_collate, [this](int n) { m_collate->setEnabled(n > 1); });
    connect(m_pick, &QPushButton::clicked, this, &KxPrintPanel::pickSlides);
    connect(m_print, &QPushButton::clicked, this, &KxPrintPanel::print);
    connect(m_headers, &QPushButton::clicked, this, [this] {
        KxMainWindow *window = KxApplication::currentMainWindow();
        KCommand *command = window ? window->commands()->findCommand(QStringLiteral("HeaderFooter")) : nullptr;
        if (command)
            command->execute(nullptr, OLECMDEXECOPT());
        applyOptions();
    });
}

void KxPrintPanel::makeControls(QFormLayout *form)
{
    const auto box = [this](const char *name) {
        auto *made = new QComboBox(this);
        made->setObjectName(QLatin1String(name));
        made->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        made->setMinimumContentsLength(22);
        made->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        return made;
    };
    const auto check = [this](const QString &text, const char *name) {
        auto *made = new QCheckBox(text, this);
        made->setObjectName(QLatin1String(name));
        return made;
    };
    m_printer = box("printer");
    m_sides = box("sides");
    m_tray = box("tray");
    m_paper = box("paper");
    m_what = box("what");
    m_order = box("order");
    m_orientation = box("orientation");
    m_range = box("range");
    m_color = box("colors");
    fill(m_what, kSheets);
    fill(m_order, kOrders);
    fill(m_orientation, kOrientations);
    fill(m_color, kColors);
    m_copies = new QSpinBox(this);
    m_copies->setObjectName(QStringLiteral("copies"));
    m_copies->setRange(1, 32767);
    m_collate = check(tr("Collate"), "collate");
    m_reverse = check(tr("Last page first"), "reverse");
    m_frame = check(tr("Frame around slides"), "frame");
    m_fit = check(tr("Fill the paper"), "fit");
    m_hidden = check(tr("Hidden slides too"), "hidden");
    m_numbers = new QLineEdit(this);
    m_numbers->setObjectName(QStringLiteral("numbers"));
    m_numbers->setPlaceholderText(tr("1-3, 7"));
    m_pick = new QPushButton(tr("Choose..."), this);
    m_headers = new QPushButton(tr("Header and footer..."), this);
    m_warning = new QLabel(tr("There are no such slides."), this);
    m_warning->setStyleSheet(QStringLiteral("color: #c0392b"));

    const auto row = [](std::initializer_list<QWidget *> widgets) {
        auto *layout = new QHBoxLayout;
        for (QWidget *widget : widgets)
            layout->addWidget(widget);
        return layout;
    };
    form->addRow(tr("Printer"), m_printer);
    form->addRow(tr("Copies"), row({ m_copies, m_collate }));
    form->addRow(tr("Sides"), m_sides);
    form->addRow(tr("Paper source"), m_tray);
    form->addRow(tr("Paper"), m_paper);
    form->addRow(tr("What"), m_what);
    form->addRow(QString(), m_order);
    form->addRow(QString(), m_orientation);
    form->addRow(tr("Slides"), m_range);
    form->addRow(QString(), row({ m_numbers, m_pick }));
    form->addRow(QString(), m_warning);
    form->addRow(tr("Colours"), m_color);
    form->addRow(QString(), row({ m_frame, m_fit }));
    form->addRow(QString(), row({ m_hidden, m_reverse }));
    form->addRow(QString(), m_headers);
}

QString KxPrintPanel::printer() const
{
    return m_printer->currentData().toString();
}

void KxPrintPanel::fillPrinters()
{
    for (const QString &name : m_helper.GetPrinters())
        m_printer->addItem(name, name);
    m_printer->addItem(tr("Into a PDF file"), QString());
    m_printer->setCurrentIndex(std::max(0, m_printer->findData(m_helper.GetDocumentPrinter())));
}

void KxPrintPanel::fillRanges()
{
    fill(m_range, kRanges);
    tv_stdptr<ISlideShowSettings> settings;
    tv_stdptr<INamedSlideShows> shows;
    int count = 0;
    if (SUCCEEDED(m_presentation->coreDocument()->getSlideShowSettings(settings.put())) && settings
        && SUCCEEDED(settings->GetNamedSlideShows(shows.put())) && shows)
        shows->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        tv_stdptr<INamedSlideShow> show;
        const WCHAR *name = nullptr;
        if (FAILED(shows->GetItem(i, show.put())) || FAILED(show->GetName(&name)))
            continue;
        m_range->addItem(tr("Custom show “%1”").arg(toQString(name)), IPrintOption::PrintNamedShow);
        m_range->setItemData(m_range->count() - 1, toQString(name), ShowName);
    }
}

void KxPrintPanel::readOptions()
{
    const auto read = [this](HRESULT (IPrintOption::*get)(int *)) {
        int value = 0;
        (m_record.get()->*get)(&value);
        return value;
    };
    int orientation = IPageSetup::Portrait;
    m_presentation->coreDocument()->pageSetup()->getNotesOrientation(&orientation);
    choose(m_what, read(&IPrintOption::getOutputType));
    choose(m_order, m_record->getStoredValue(IPrintOption::HandoutOrder));
    choose(m_orientation, orientation);
    choose(m_color, read(&IPrintOption::getPrintColorType));
    choose(m_range, read(&IPrintOption::getRangeType));
    const WCHAR *show = nullptr;
    m_record->getCustomShowName(&show);
    for (int i = 0; m_range->currentData(ShowName).isValid() && i < m_range->count(); ++i) {
        if (m_range->itemData(i, ShowName).toString() == toQString(show))
            m_range->setCurrentIndex(i);
    }
    m_numbers->setText(buildRangeText(m_record.get()));
    m_copies->setValue(m_record->getStoredValue(IPrintOption::Copies));
    m_collate->setChecked(m_record->getStoredValue(IPrintOption::Collate));
    m_collate->setEnabled(m_copies->value() > 1);
    m_reverse->setChecked(m_options.query<IKPrintOptionsInfo>()->GetReversePrint());
    m_frame->setChecked(read(&IPrintOption::getFrameSlides));
    m_fit->setChecked(read(&IPrintOption::getFitToPage));
    m_hidden->setChecked(read(&IPrintOption::getPrintHidden));
    int hasHidden = 0;
    m_presentation->HasHiddenSlide(&hasHidden);
    m_hidden->setEnabled(hasHidden);
}

void KxPrintPanel::readPrinter()
{
    const QString name = printer();
    m_sides->clear();
    m_sides->addItem(tr("One side"), KDeviceMode::Simplex);
    if (m_helper.CanDuplex(name)) {
        m_sides->addItem(tr("Both sides, turned like a book"), KDeviceMode::Vertical);
        m_sides->addItem(tr("Both sides, turned like a calendar"), KDeviceMode::Horizontal);
    }
    if (!name.isEmpty())
        m_sides->addItem(tr("Both sides, turned by hand"), ByHand);
    m_sides->setEnabled(m_sides->count() > 1);
    const bool byHand = m_options.query<IKPrintOptionsInfo>()->GetDuplex();
    choose(m_sides, byHand && !name.isEmpty() ? ByHand : m_helper.GetPrinterDuplex(name));

    float width = 0, height = 0;
    IPageSetup *setup = m_presentation->coreDocument()->pageSetup();
    setup->getPageWidth(&width);
    setup->getPageHeight(&height);
    m_tray->clear();
    m_tray->addItem(tr("Use printer setting"), 0);
    for (const zpt::Tray &tray : zpt::printerTrays(name))
        m_tray->addItem(tray.name, tray.source);
    m_tray->setEnabled(m_tray->count() > 1);
    choose(m_tray, m_record->getStoredValue(IPrintOption::PaperSource));
    m_paper->clear();
    for (const QPageSize &size : m_helper.GetPaperSizes(name))
        m_paper->addItem(size.name(), size.size(QPageSize::Point) * TwipsPerPoint);
    m_paper->setCurrentIndex(std::max(0, m_helper.FindPaperSize(name, { width, height })));
}

bool KxPrintPanel::applyNumbers(IPrintOption *options)
{
    if (KPrintRangeParser(m_presentation, m_numbers->text()).parseAndApply(true))
        return true;
    tv_stdptr<IPrintRanges> ranges;
    if (SUCCEEDED(options->getPrintRanges(ranges.put())))
        ranges->clear();
    return m_numbers->text().isEmpty();
}

void KxPrintPanel::applyOptions()
{
    const auto flag = [](QCheckBox *box) { return oldapi::ZavTriState(-int(box->isChecked())); };
    const int what = m_what->currentData().toInt(), range = m_range->currentData().toInt();
    m_options->put_OutputType(what);
    m_options->put_HandoutOrder(m_order->currentData().toInt());
    m_options->put_PrintColorType(m_color->currentData().toInt());
    m_options->put_FrameSlides(flag(m_frame));
    m_options->put_FitToPage(flag(m_fit));
    m_options->put_PrintHiddenSlides(flag(m_hidden));
    m_record->setRangeType(range);
    if (range == IPrintOption::PrintNamedShow)
        m_record->setCustomShowName(wstr(m_range->currentData(ShowName).toString()));
    const bool isRange = range == IPrintOption::PrintSlideRange;
    m_warning->setVisible(isRange && !applyNumbers(m_record.get()));

    IPageSetup *setup = m_presentation->coreDocument()->pageSetup();
    const QSizeF paper = m_paper->currentData().toSizeF();
    setup->setPageWidth(float(paper.width()));
    setup->setPageHeight(float(paper.height()));
    int orientation = 0;
    setup->getNotesOrientation(&orientation);
    if (orientation != m_orientation->currentData().toInt()) {
        tv_stdptr<vynoldapi::PageSetup> pages;
        m_presentation->get_PageSetup(pages.put());
        pages->put_NotesOrientation(m_orientation->currentData().toInt());
    }

    const bool isSlides = what == int(PrintSheet::Slides);
    m_numbers->setVisible(isRange);
    m_pick->setVisible(isRange);
    m_order->setVisible(what == 8 || what == 4 || what == 9);
    m_orientation->setVisible(!isSlides);
    m_frame->setEnabled(what != int(PrintSheet::Outline));

    tv_stdptr<IPrintService> pages;
    PrintJob job = printJobOfWindow(m_presentation);
    job.usesPrintableArea = m_presentation->application()->settings()->number(Setting::PrintCompatibleMso) != 0;
    _vyCreatePrintService(m_presentation->model(), job, pages.put());
    if (pages && !printer().isEmpty()) {
        // As this printer will print it: the edges that it can't reach stay free.
        const auto target = printerTarget(printer());
        if (target) {
            target->setPaper(pages->GetPageSize());
            pages->SetDevice(target->printable(), target->paper());
        }
    }
    m_preview->setPages(pages.get());
    m_print->setEnabled(m_preview->pageCount() > 0);
}

/// What concerns the printer and this job only.
void KxPrintPanel::applyPrinter()
{
    const auto more = m_options.query<IKPrintOptionsInfo>();
    const int sides = m_sides->currentData().toInt();
    if (!printer().isEmpty()) {
        m_helper.SetActivePrinter(printer());
        m_helper.SetPrinterDuplex(printer(), sides == ByHand ? int(KDeviceMode::Simplex) : sides);
    }
    m_record->setStoredValue(IPrintOption::PaperSource, m_tray->currentData().toInt());
    more->SetDuplex(sides == ByHand);
    more->SetPrintToFile(printer().isEmpty());
    more->SetReversePrint(m_reverse->isChecked());
    m_options->put_PrintCopies(m_copies->value());
    m_options->put_Collate(oldapi::ZavTriState(-int(m_collate->isChecked())));
}

void KxPrintPanel::pickSlides()
{
    const QString picked = pickSlideNumbers(m_presentation, m_numbers->text(), this);
    if (picked.isNull())
        return;
    m_numbers->setText(picked);
    applyOptions();
}

void KxPrintPanel::print()
{
    if (m_range->currentData().toInt() == IPrintOption::PrintSlideRange) {
        KPrintRangeParser parser(m_presentation, m_numbers->text());
        if (parser.parseAndApply(true) && !parser.confirmEndPageEmpty())
            return;
    }
    if (!printer().isEmpty() && !m_helper.GetPrinters().contains(printer())) {
        // Never on another one unasked: others may stand by it.
        const QString message = tr("The printer “%1” isn't there any more. Check that it is switched on and connected, or "
                                   "choose another one.");
        m_presentation->application()->showMessage(message.arg(printer()), BoxWarning);
        m_printer->clear();
        fillPrinters();
        return readPrinter();
    }
    applyPrinter();
    if (printWithCurrentSettings(m_presentation) == S_OK) {
        KEvent close(ClosePopupEvent);
        sendPropagatedEvent(this, &close);
    }
}

KxVynRbFileMenuPrintPopupPaneCommand::KxVynRbFileMenuPrintPopupPaneCommand(QObject *host, QObject *parent)
    : KxRbFileMenuPopupPaneCommand(host, parent)
{
}

QWidget *KxVynRbFileMenuPrintPopupPaneCommand::createExtendedWidget(QWidget *parent)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    return presentation ? static_cast<QWidget *>(new KxPrintPanel(presentation, parent)) : new QWidget(parent);
}
