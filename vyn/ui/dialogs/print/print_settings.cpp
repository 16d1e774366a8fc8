/*
 * Builds the form for printer, range, copies and content, fills it from the presentation's print
 * options and writes the choices back. readOptions fills the controls, and changes that concern
 * the pages go out as changed. applyToPrintOptions writes what shapes the pages, applyAll adds
 * printer, copies and order, and print calls applyAll before it prints. tryOut applies the page
 * options just for the length of a callback and then restores them. Printer names come from a
 * background lookup, so fillPrinters runs again when that ends. m_isWriting keeps the form from
 * rereading options while it writes them, and m_presentation turns null when the presentation
 * closes.
 */
#include "vyn/ui/dialogs/print/print_settings.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_code.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/ui/dialogs/form_rows.h"
#include "vyn/ui/dialogs/print/printer_properties.h"
#include "vyn/ui/dialogs/print/slide_picker.h"
#include "vyn/view/printing/print_sheets.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QGroupBox>
#include <QPainter>
#include <QRegularExpressionValidator>
#include <QScopedValueRollback>
#include <QTimer>

using zbase::tv_stdptr;

namespace {

// The values double as rows of m_printWhatCombo, so contentGroup must add its entries in this
// order.
enum What { Slides, Handouts, Notes, Outline };
/// What stands on a page, and how many of it.
constexpr struct {
    // The output type as the print options store it. It is also the data of the entries in
    // m_slidesPerPageCombo, where contentType reads it.
    int type;
    What what;
    // Shown as the text of the entry, from which slidesPerPageChanged reads the number back. 0
    // gives an empty text.
    int slides;
} kContents[] = { { 1, Slides, 0 }, { 10, Handouts, 1 }, { 2, Handouts, 2 }, { 3, Handouts, 3 }, { 8, Handouts, 4 },
    { 4, Handouts, 6 }, { 9, Handouts, 9 }, { 5, Notes, 1 }, { 11, Notes, 3 }, { 6, Outline, 0 } };
// The data of a printer entry has three forms: a printer's name, an empty string for saving as
// PDF, and this one for an entry that cannot print. Code that tests for a real printer has to rule
// out both of the others.
const QString Unknown = QStringLiteral("?"); ///< in place of a printer while they are looked for
// Shares the data of m_sidesCombo with the duplex values of KDeviceMode, so it must differ from
// all that are offered there. applyAll splits it into a one-sided device and a flag for manual
// duplex.
constexpr int ByHand = 0; // beside KDeviceMode::Duplex

KComboBoxEx *combo(const char *name)
{
    auto *box = new KComboBoxEx;
    box->setObjectName(QLatin1String(name));
    // The width hint follows the minimum length set below and not the longest entry, so a long
    // printer name does not widen the whole form.
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    box->setMinimumContentsLength(14);
    box->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return box;
}

template <class Button> Button *button(const QString &text, const char *name)
{
    auto *made = new Button(text);
    made->setObjectName(QLatin1String(name));
    return made;
}

void choose(QComboBox *box, int value)
{
    // findData gives -1 for a value that is not offered, and the first entry is taken then. A
    // stored paper source that this printer lacks thus ends at "Automatic".
    box->setCurrentIndex(qMax(0, box->findData(value)));
}

oldapi::ZavTriState triState(const QAbstractButton *box)
{
    // True is -1 in this kind of tri-state, not 1: a checked box gives -int(true) = -1, an
    // unchecked one 0.
    return oldapi::ZavTriState(-int(box->isChecked()));
}

}

KPrintSettings::~KPrintSettings()
{
    // Null once the presentation has closed; OnPresentationEvent has unadvised by then.
    if (m_presentation)
        m_presentation->events().Unadvise(this);
}

QPixmap handoutPicture(int slides, bool rowsFirst, const QSize &size)
{
    HandoutSheet sheet;
    sheet.paper = size;
    // Just the proportion of a slide counts here, not its size.
    sheet.slide = QSizeF(4, 3);
    sheet.slidesPerPage = slides;
    sheet.rowsFirst = rowsFirst;
    sheet.fillPage = true;
    QPixmap picture(size);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setPen(QColor(110, 110, 110));
    QFont small = painter.font();
    // A picture 57 pixels high gets digits of 57 / 7 = 8 pixels. Below a height of 7 this would
    // come to 0, which QFont refuses.
    small.setPixelSize(size.height() / 7);
    painter.setFont(small);
    const std::vector<QRectF> places = layoutHandoutPage(sheet);
    for (int i = 0; i < slides; ++i) {
        painter.drawRect(places[size_t(i)].adjusted(1, 1, -1, -1));
        painter.drawText(places[size_t(i)], Qt::AlignCenter, QString::number(i + 1));
    }
    painter.drawRect(0, 0, size.width() - 1, size.height() - 1);
    return picture;
}

/// Two copies of three pages, in the order in which they leave the printer.
static QPixmap collatePicture(bool collates, const QSize &size)
{
    // Collated means two piles of the sheets 1, 2, 3; otherwise there are three piles of two equal
    // sheets. In a picture of 98 by 42 the step is 42 / 5 = 8 and a sheet is 16 by 25. The third
    // sheet of a pile starts at 16, and its outline ends in row 41, the last one.
    const int piles = collates ? 2 : 3, sheets = collates ? 3 : 2, step = size.height() / 5;
    const QSize sheetSize(size.width() / 6, size.height() - 2 * step - 1);
    QPixmap picture(size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    QFont small = painter.font();
    small.setPixelSize(step);
    painter.setFont(small);
    painter.setPen(QColor(110, 110, 110));
    painter.setBrush(Qt::white);
    for (int pile = 0; pile < piles; ++pile) {
        // Drawn from the back: the last sheet stands at the top right, and each following one
        // covers it from further left and below, so that the first lies in front with its number
        // in sight.
        for (int sheet = sheets - 1; sheet >= 0; --sheet) {
            const QRect page(QPoint(pile * size.width() / piles + sheet * step, (sheets - 1 - sheet) * step), sheetSize);
            painter.drawRect(page);
            // The number sits in the corner that the sheets in front leave free. Collated piles
            // count their sheets, 1 2 3 and again 1 2 3; the others repeat the number of the pile,
            // 1 1, 2 2, 3 3.
            painter.drawText(page.adjusted(0, 1, -1, 0), Qt::AlignRight | Qt::AlignTop, QString::number((collates ? sheet : pile) + 1));
        }
    }
    return picture;
}

KPrintSettings::KPrintSettings(KVPresentation *presentation, Shape shape, QWidget *parent)
    : QWidget(parent)
    , m_presentation(presentation)
    , m_helper(presentation)
    , m_shape(shape)
{
    presentation->get_PrintOptions(m_options.put());
    presentation->coreDocument()->getPrintOptions(m_record.put());
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setVerticalSpacing(px(12));
    const bool isWide = shape == Wide;
    grid->addWidget(printerGroup(), 0, 0, 1, 2);
    grid->addWidget(rangeGroup(), 1, 0, 1, isWide ? 1 : 2);
    grid->addWidget(copiesGroup(), isWide ? 1 : 2, isWide ? 1 : 0, 1, isWide ? 1 : 2);
    grid->addWidget(contentGroup(), 3, 0, 1, 2);
    grid->setRowStretch(4, 1);
    if (shape == Column) { // all fields begin at one edge
        QList<QWidget *> heads { m_customShowRadio, m_slidesRadio };
        for (QLabel *label : findChildren<QLabel *>()) {
            // Labels without a buddy are hints or pictures and head no field. Those in the handout
            // group keep their own width, as that group is indented by its frame.
            if (label->buddy() && !m_handoutNoteGroup->isAncestorOf(label))
                heads.append(label);
        }
        int widest = 0;
        for (const QWidget *head : qAsConst(heads))
            widest = qMax(widest, head->sizeHint().width());
        for (QWidget *head : qAsConst(heads))
            head->setMinimumWidth(widest);
    }
    // The controls are filled before they are connected, so the first filling sets off none of the
    // handlers. The printer list is still empty now, which makes readOptions leave it alone;
    // fillPrinters below fills it.
    readOptions();
    connectControls();
    // Started before fillPrinters, which asks whether the lookup is running and shows a
    // placeholder if so. The connection to threadingFinished exists already, so the answer cannot
    // be missed.
    KThreadingPrint::getInstance()->start();
    fillPrinters();
    // Comes last, because an event may call readOptions, which needs all controls in place.
    m_presentation->events().Advise(this, false);
}

// ---- Controls ----

QGroupBox *KPrintSettings::printerGroup()
{
    auto *group = new QGroupBox(tr("Printer"));
    m_printerCombo = combo("printer");
    m_properties = button<QPushButton>(tr("Properties..."), "properties");
    m_properties->setAutoDefault(false);
    m_printerState = new QLabel;
    m_printerState->setObjectName(QStringLiteral("printerState"));
    m_printerState->setWordWrap(true);
    m_sidesCombo = combo("sides");
    m_paperCombo = combo("paper");
    m_pageSrcCombo = combo("source");
    m_orientationCombo = combo("orientation");
    m_orientationCombo->addItem(tr("Portrait"), IPageSetup::Portrait);
    m_orientationCombo->addItem(tr("Landscape"), IPageSetup::Landscape);
    auto *form = new QGridLayout(group);
    form->setColumnStretch(1, 1);
    int line = 0;
    const auto add = [&](QComboBox *box, const QString &text) {
        const int place = m_shape == Wide ? line % 2 * 2 : 0, at = (m_shape == Wide ? line / 2 : line) + 2;
        form->addWidget(labelOf(box, text), at, place);
        form->addWidget(box, at, place + 1, 1, m_shape == Wide ? 1 : 3);
        ++line;
    };
    form->addWidget(labelOf(m_printerCombo, tr("Na&me:")), 0, 0);
    form->addLayout(row({ m_printerCombo, m_properties }), 0, 1, 1, 3);
    form->addWidget(m_printerState, 1, 1, 1, 3);
    add(m_sidesCombo, tr("&Sides:"));
    add(m_paperCombo, tr("Paper:"));
    add(m_pageSrcCombo, tr("Paper so&urce:"));
    add(m_orientationCombo, tr("Or&ientation:"));
    return group;
}

QGroupBox *KPrintSettings::rangeGroup()
{
    auto *group = new QGroupBox(tr("Print range"));
    m_allRadio = button<KRadioButton>(tr("&All"), "m_allRadio");
    m_curSlideRadio = button<KRadioButton>(tr("&Current slide"), "m_curSlideRadio");
    m_selectionRadio = button<KRadioButton>(tr("Selectio&n"), "m_selectionRadio");
    m_customShowRadio = button<KRadioButton>(tr("Cust&om show:"), "m_customShowRadio");
    m_slidesRadio = button<KRadioButton>(tr("Sli&des:"), "m_slidesRadio");
    // The ids are the range types of IPrintOption, so checkedId can be stored as it is and button
    // finds the radio button for a stored type.
    m_ranges = new QButtonGroup(this);
    m_ranges->addButton(m_allRadio, IPrintOption::PrintAll);
    m_ranges->addButton(m_selectionRadio, IPrintOption::PrintSelection);
    m_ranges->addButton(m_curSlideRadio, IPrintOption::PrintCurrent);
    m_ranges->addButton(m_slidesRadio, IPrintOption::PrintSlideRange);
    m_ranges->addButton(m_customShowRadio, IPrintOption::PrintNamedShow);
    m_customShowCombo = combo("m_customShowCombo");
    m_slidesLine = new QLineEdit;
    m_slidesLine->setObjectName(QStringLiteral("m_slidesLine"));
    // Admits digits, commas, spaces and hyphens, the last two signs but the space also in their
    // full-width forms. It says nothing about their order: "5-,1" can be typed, and the text is
    // parsed in validateInput.
    static const QRegularExpression rangeSigns(QStringLiteral("[0-9, \\-\uFF0C\uFF0D]*"));
    m_slidesLine->setValidator(new QRegularExpressionValidator(rangeSigns, m_slidesLine));
    m_pick = button<QPushButton>(tr("Choose..."), "pick");
    m_pick->setAutoDefault(false);
    auto *hint = new QLabel(m_shape == Column ? QStringLiteral("\u00B7 ") + tr("Enter a slide number or range such as 1,2,5 or 5-12")
                                              : tr("Enter slide numbers or slide ranges. For example, 1,3,5-12"));
    hint->setWordWrap(true);
    auto *column = new QVBoxLayout(group);
    column->addLayout(row({ m_allRadio, m_curSlideRadio, m_selectionRadio }, true));
    column->addLayout(row({ m_customShowRadio, m_customShowCombo }));
    column->addLayout(row({ m_slidesRadio, m_slidesLine, m_pick }));
    column->addWidget(hint);
    column->addStretch(1);
    return group;
}

QGroupBox *KPrintSettings::copiesGroup()
{
    auto *group = new QGroupBox(tr("Copies"));
    m_numOfCopiesSpin = new KxHexSpinBox;
    m_numOfCopiesSpin->setObjectName(QStringLiteral("m_numOfCopiesSpin"));
    m_numOfCopiesSpin->setRange(1, 32767);
    m_collateChk = button<QCheckBox>(tr("Colla&te"), "m_collateChk");
    m_inverseChk = button<QCheckBox>(tr("&Last page first"), "inverseOutput");
    auto *column = new QVBoxLayout(group);
    column->addLayout(row({ labelOf(m_numOfCopiesSpin, tr("Num&ber of copies:")), m_numOfCopiesSpin }, true));
    auto *order = new QLabel;
    order->setObjectName(QStringLiteral("m_collateLabel"));
    order->setFixedSize(KQIVStyle::dpiScaledSize(QSize(98, 42)));
    // Captures by value, since the connection outlives this function. The call by hand below is
    // needed because toggled is not sent for the state the box starts with.
    const auto showOrder = [=](bool collates) { order->setPixmap(collatePicture(collates, order->size())); };
    connect(m_collateChk, &QCheckBox::toggled, order, showOrder);
    showOrder(false);
    column->addLayout(row({ m_collateChk, order }, true));
    column->addWidget(m_inverseChk);
    if (hasPrintCodes()) {
        auto *info = button<QPushButton>(tr("Print code information..."), "btnSetSyInfo");
        info->setAutoDefault(false);
        column->addWidget(info, 0, Qt::AlignLeft);
        connect(info, &QPushButton::clicked, this, [this] {
            // Works on a copy that is stored when the dialog is confirmed. It is stored at once
            // and does not wait for applyAll.
            SyWatermarkInfo told = buildWatermarkInfo(m_presentation);
            if (runDialog(PrintCodeDialog, nullptr, &told) == DialogConfirmed)
                setWatermarkInfo(told);
        });
    }
    column->addStretch(1);
    return group;
}

QGroupBox *KPrintSettings::contentGroup()
{
    auto *group = new QGroupBox(tr("Print what"));
    m_printWhatCombo = combo("m_printWhatCombo");
    m_printWhatCombo->addItems({ tr("Slides"), tr("Handouts"), tr("Notes pages"), tr("Outline view") });
    m_colorCombo = combo("m_colorCombo");
    m_colorCombo->addItem(tr("Color"), 1);
    m_colorCombo->addItem(tr("Grayscale"), 2);
    m_colorCombo->addItem(tr("Pure black and white"), 3);

    m_handoutNoteGroup = new QGroupBox;
    m_handoutNoteGroup->setObjectName(QStringLiteral("m_handoutNoteGroup"));
    m_slidesPerPageCombo = new KComboBoxEx;
    m_slidesPerPageCombo->setObjectName(QStringLiteral("m_slidesPerPageCombo"));
    m_orderLabel = new QLabel(tr("Order:"));
    m_horRadio = button<QRadioButton>(tr("Hori&zontal"), "m_horRadio");
    m_vertRadio = button<QRadioButton>(tr("&Vertical"), "m_vertRadio");
    m_perPageLabel = new QLabel;
    m_perPageLabel->setFixedSize(KQIVStyle::dpiScaledSize(QSize(44, 57)));
    auto *choices = new QVBoxLayout;
    choices->addLayout(row({ labelOf(m_slidesPerPageCombo, tr("Slides per pa&ge:")), m_slidesPerPageCombo }, true));
    choices->addLayout(row({ m_orderLabel, m_horRadio, m_vertRadio }, true));
    auto *handouts = new QHBoxLayout(m_handoutNoteGroup);
    handouts->addLayout(choices, 1);
    handouts->addWidget(m_perPageLabel);

    m_frameSlidesChk = button<QCheckBox>(tr("&Frame slides"), "m_frameSlidesChk");
    m_printHiddenChk = button<QCheckBox>(tr("Print &hidden slides"), "m_printHiddenChk");
    m_fitChk = button<QCheckBox>(tr("Scale to fit paper"), "fitToPage");
    auto *kinds = new QGridLayout;
    kinds->setColumnStretch(1, 1);
    kinds->addWidget(labelOf(m_printWhatCombo, tr("Print &what:")), 0, 0);
    kinds->addWidget(m_printWhatCombo, 0, 1);
    // Chinese has another word for the choice than for the first of its entries, which has this dialog's own.
    kinds->addWidget(labelOf(m_colorCombo, QCoreApplication::translate("QLabel", "Colo&r:")), 1, 0);
    kinds->addWidget(m_colorCombo, 1, 1);
    kinds->setRowStretch(2, 1);
    auto *grid = new QGridLayout(group);
    const bool isWide = m_shape == Wide;
    grid->addLayout(kinds, 0, 0, 1, isWide ? 1 : 2);
    grid->addWidget(m_handoutNoteGroup, isWide ? 0 : 1, isWide ? 1 : 0, 1, isWide ? 1 : 2);
    grid->addLayout(row({ m_frameSlidesChk, m_fitChk }, true), 2, 0, 1, 2);
    grid->addLayout(row({ m_printHiddenChk }, true), 3, 0, 1, 2);
    return group;
}

void KPrintSettings::connectControls()
{
    // The combo boxes below are connected by activated, which Qt sends for a choice by people and
    // not for setCurrentIndex. Code that sets an index must therefore call the matching method
    // itself, as readOptions does with contentChanged.
    const auto tell = [this] { Q_EMIT changed(); };
    auto *printers = KThreadingPrint::getInstance();
    connect(printers, &KThreadingPrint::threadingFinished, this, &KPrintSettings::fillPrinters);
    connect(printers, &KThreadingPrint::fakeTimeout, this,
        [this] { m_printerState->setText(tr("The print system doesn't answer. You can still save as PDF.")); });
    connect(m_printerCombo, qOverload<int>(&QComboBox::activated), this, &KPrintSettings::showPrinter);
    connect(m_properties, &QPushButton::clicked, this, &KPrintSettings::propertBtnClicked);
    // Written at once, as a paper has no place in the print options.
    connect(m_paperCombo, qOverload<int>(&QComboBox::activated), this, [this] {
        m_helper.SetPaperSize(m_paperCombo->currentData().toSizeF());
        Q_EMIT changed();
    });
    // Written at once like the paper; applyAll does not store it either. The box is disabled while
    // slides are printed, so the orientation worked out for them does not end up here.
    connect(m_orientationCombo, qOverload<int>(&QComboBox::activated), this, [this] {
        tv_stdptr<vynoldapi::PageSetup> setup;
        forScripts(m_presentation)->get_PageSetup(setup.put());
        setup->put_NotesOrientation(m_orientationCombo->currentData().toInt());
        Q_EMIT changed();
    });

    for (QAbstractButton *range : m_ranges->buttons())
        connect(static_cast<KRadioButton *>(range), &KRadioButton::doubleClicked, this, &KPrintSettings::confirmed);
    connect(m_ranges, qOverload<QAbstractButton *>(&QButtonGroup::buttonClicked), this, &KPrintSettings::rangeClicked);
    connect(m_customShowCombo, qOverload<int>(&QComboBox::activated), this, [this] {
        // setChecked sends no buttonClicked, hence the call to rangeClicked.
        m_customShowRadio->setChecked(true);
        rangeClicked();
    });
    connect(m_slidesLine, &QLineEdit::textEdited, this, &KPrintSettings::numbersEdited);
    connect(m_slidesLine, &QLineEdit::editingFinished, this, [this] {
        // Removes zeros at the start of a number if another digit follows: "007" becomes "7" and
        // "05-012" becomes "5-12". "10" stays, as no word boundary precedes its zero, and so does
        // a lone "0".
        static const QRegularExpression leadingZeros(QStringLiteral("\\b0+(?=[1-9])"));
        m_slidesLine->setText(m_slidesLine->text().remove(leadingZeros));
    });
    connect(m_pick, &QPushButton::clicked, this, &KPrintSettings::pickSlides);
    // Collating means something from two copies on. The check mark itself is kept, so it is back
    // in force when the number rises again.
    connect(m_numOfCopiesSpin, qOverload<int>(&QSpinBox::valueChanged), this, [this](int n) { m_collateChk->setEnabled(n > 1 && !isLimited()); });

    connect(m_printWhatCombo, qOverload<int>(&QComboBox::activated), this, [this] {
        contentChanged();
        // A new kind of content brings its own default: frames for handouts, none for the rest.
        // This stands here and not in contentChanged, because readOptions calls that too and has a
        // stored value to show.
        m_frameSlidesChk->setChecked(m_printWhatCombo->currentIndex() == Handouts);
        Q_EMIT changed();
    });
    connect(m_slidesPerPageCombo, qOverload<int>(&QComboBox::activated), this, [this] {
        slidesPerPageChanged();
        Q_EMIT changed();
    });
    // The two radio buttons exclude each other, so one connection hears of both directions and
    // changed goes out once.
    connect(m_horRadio, &QRadioButton::toggled, this, [this] {
        slidesPerPageChanged();
        Q_EMIT changed();
    });
    connect(m_colorCombo, qOverload<int>(&QComboBox::activated), this, tell);
    // These boxes are among what applyToPrintOptions writes. Collation and page order are written
    // in applyAll alone, and a click on them sends no changed.
    for (QCheckBox *box : { m_frameSlidesChk, m_fitChk, m_printHiddenChk })
        connect(box, &QCheckBox::clicked, this, tell);
}

void KPrintSettings::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    m_numOfCopiesSpin->setFocus();
    m_numOfCopiesSpin->selectAll();
}

// ---- Printers ----

QString KPrintSettings::printer() const
{
    return m_printerCombo->currentData().toString();
}

void KPrintSettings::fillPrinters()
{
    const auto *printers = KThreadingPrint::getInstance();
    // Nothing is asked of the print system before it answered once: that could take long.
    const bool isWaiting = printers->isThreadRunning(), isChosen = m_printerCombo->count() && printer() != Unknown;
    // What people see chosen survives a refill, the PDF entry included. An empty list must not
    // count as a choice, as printer() is empty then and would pass for PDF. For example, the first
    // call finds the lookup running and selects Unknown; the call after threadingFinished finds
    // Unknown, which is no choice, and turns to the document's printer.
    const QString chosen = isChosen                                     ? printer()
        : m_options.query<IKPrintOptionsInfo>()->GetPrintToFile() ? QString()
        : isWaiting                                               ? Unknown
                                                                  : m_helper.GetDocumentPrinter();
    m_printerCombo->clear();
    if (isWaiting)
        m_printerCombo->addItem(tr("Looking for printers..."), Unknown);
    else
        m_printerCombo->addItems(printers->requestAvailablePrinterNames());
    // addItems sets texts without data, and printer() reads the data. This has to run before the
    // PDF entry is added, whose data must stay empty.
    for (int i = 0; !isWaiting && i < m_printerCombo->count(); ++i)
        m_printerCombo->setItemData(i, m_printerCombo->itemText(i));
    if (!isLimited()) // a file could be copied without end
        m_printerCombo->addItem(tr("Save as PDF"), QString());
    // Happens when copies are limited, which rules out PDF, and no printer was found. An empty box
    // would make printer() return an empty string, which means PDF; Unknown makes m_canPrint false
    // instead.
    if (!m_printerCombo->count())
        m_printerCombo->addItem(tr("No printer"), Unknown);
    m_printerCombo->setCurrentIndex(qMax(0, m_printerCombo->findData(chosen)));
    showPrinter();
}

void KPrintSettings::showPrinter()
{
    const QString name = printer();
    const bool isKnown = !name.isEmpty() && name != Unknown;
    // Saving as PDF counts as able to print, though isKnown is false for it.
    m_canPrint = name != Unknown;
    m_properties->setEnabled(isKnown);
    m_printerState->setText(isKnown ? KPrintHelper::GetPrinterDetails(name) : QString());
    if (!mayPrint())
        m_printerState->setText(printForbiddenText());
    m_printerState->setVisible(isKnown || !canPrint());

    // Both lists start with an entry that suits every target. For PDF it stays the only one, and
    // the boxes are disabled below.
    m_sidesCombo->clear();
    m_sidesCombo->addItem(tr("Print one sided"), KDeviceMode::Simplex);
    m_pageSrcCombo->clear();
    m_pageSrcCombo->addItem(tr("Automatic"), 0);
    if (isKnown) {
        if (m_helper.CanDuplex(name)) {
            m_sidesCombo->addItem(tr("Flip on long edge"), KDeviceMode::Vertical);
            m_sidesCombo->addItem(tr("Flip on short edge"), KDeviceMode::Horizontal);
        }
        m_sidesCombo->addItem(tr("Manual duplex"), ByHand);
        // Manual duplex is known to the options and not to the device, so it is asked for first.
        // If the device reports a mode that is not in the list, one-sided is shown.
        choose(m_sidesCombo, m_options.query<IKPrintOptionsInfo>()->GetDuplex() ? ByHand : m_helper.GetPrinterDuplex(name));
        for (const zpt::PaperSource &source : zpt::paperSources(name))
            m_pageSrcCombo->addItem(source.label, source.id);
        choose(m_pageSrcCombo, m_record->getStoredValue(IPrintOption::PaperSource));
    }
    m_sidesCombo->setEnabled(m_sidesCombo->count() > 1 && !isLimited());
    m_pageSrcCombo->setEnabled(m_pageSrcCombo->count() > 1);
    // Paper and orientation are set before the signals go out, so that listeners find the form
    // complete.
    showPaper();
    Q_EMIT canPrintChanged();
    Q_EMIT changed();
}

void KPrintSettings::showPaper()
{
    // The placeholder is no printer name, so it is replaced by the empty one that PDF uses as
    // well.
    const QString name = m_canPrint ? printer() : QString();
    m_paperCombo->clear();
    for (const QPageSize &size : m_helper.GetPaperSizes(name))
        m_paperCombo->addItem(KPrintHelper::paperText(size), KPrintHelper::paperTwips(size));
    const int now = m_helper.FindPaperSize(name, m_helper.GetPaperSize());
    // Paper that the printer does not list is added on top with its own size as data, and qMax
    // turns the -1 into that row. Showing a printer thus does not alter the document's paper; that
    // takes a choice in the box.
    if (now < 0)
        m_paperCombo->insertItem(0, tr("Custom paper"), m_helper.GetPaperSize());
    m_paperCombo->setCurrentIndex(qMax(0, now));
    showOrientation();
}

/// Slides are printed as they lie; for all else people choose.
void KPrintSettings::showOrientation()
{
    int orientation = IPageSetup::Portrait;
    m_presentation->coreDocument()->pageSetup()->getNotesOrientation(&orientation);
    const bool areSlides = m_printWhatCombo->currentIndex() == Slides;
    const QSizeF slide = slideSize(m_presentation->model());
    // The proportion decides, and a square slide counts as landscape.
    if (areSlides)
        orientation = slide.width() >= slide.height() ? IPageSetup::Landscape : IPageSetup::Portrait;
    choose(m_orientationCombo, orientation);
    m_orientationCombo->setEnabled(!areSlides);
}

void KPrintSettings::propertBtnClicked()
{
    KDeviceMode mode;
    const QString name = printer();
    if (FAILED(_zav_GetPrinterSet()->deviceMode(name, &mode)))
        return;
    // Copies and collation stand both in this form and in the properties, so they travel there and
    // back. If the dialog is cancelled, nothing here changes.
    mode.copies = m_numOfCopiesSpin->value();
    mode.collate = m_collateChk->isChecked();
    if (!ShowPrinterProperties(name, &mode, this))
        return;
    m_numOfCopiesSpin->setValue(mode.copies);
    m_collateChk->setChecked(mode.collate);
    // showPrinter prefers manual duplex to what the device says; switched off, it lets the sides
    // just set in the properties show.
    m_helper.SetDuplex(false);
    showPrinter();
}

// ---- From the presentation ----

void KPrintSettings::readOptions()
{
    const auto read = [this](HRESULT (IPrintOption::*get)(int *)) {
        // Stays 0 if the getter fails.
        int value = 0;
        (m_record.get()->*get)(&value);
        return value;
    };
    // Silences the signals of this widget but not those of its controls, whose handlers still run.
    // It ends before fillPrinters, so listeners hear of the whole rereading at its end.
    QSignalBlocker quiet(this);
    readRange();
    contentChanged();
    const int type = read(&IPrintOption::getOutputType);
    for (const auto &content : kContents) {
        if (content.type != type)
            continue;
        m_printWhatCombo->setCurrentIndex(content.what);
        // The entries for this kind of content must exist before one can be looked up. Type 9, for
        // example, selects handouts, whose list is 1, 2, 3, 4, 6, 9, and then row 5 of it. The
        // call before the loop covers a stored type that kContents does not have.
        contentChanged();
        m_slidesPerPageCombo->setCurrentIndex(qMax(0, m_slidesPerPageCombo->findData(type)));
    }
    const bool isDown = m_record->getStoredValue(IPrintOption::HandoutOrder) == IPrintOption::ColumnsFirst;
    (isDown ? m_vertRadio : m_horRadio)->setChecked(true);
    // The picture is drawn here as well, because toggled is not sent if the right button was
    // checked before.
    slidesPerPageChanged();
    choose(m_colorCombo, read(&IPrintOption::getPrintColorType));
    m_numOfCopiesSpin->setValue(m_record->getStoredValue(IPrintOption::Copies));
    m_collateChk->setChecked(m_record->getStoredValue(IPrintOption::Collate));
    m_collateChk->setEnabled(m_numOfCopiesSpin->value() > 1);
    m_inverseChk->setChecked(m_options.query<IKPrintOptionsInfo>()->GetReversePrint());
    m_frameSlidesChk->setChecked(read(&IPrintOption::getFrameSlides));
    m_fitChk->setChecked(read(&IPrintOption::getFitToPage));
    m_printHiddenChk->setChecked(read(&IPrintOption::getPrintHidden));
    int hasHidden = 0;
    m_presentation->HasHiddenSlide(&hasHidden);
    m_printHiddenChk->setEnabled(hasHidden);
    // After all the lines that enable controls, since it disables some of the same ones.
    limitCopies();
    quiet.unblock();
    if (!m_printerCombo->count())
        return;
    // A solution that people took may print into a file.
    if (m_options.query<IKPrintOptionsInfo>()->GetPrintToFile() != printer().isEmpty())
        m_printerCombo->clear();
    fillPrinters();
}

void KPrintSettings::readRange()
{
    forgetLostPrintRange(m_presentation);
    int type = IPrintOption::PrintAll;
    m_record->getRangeType(&type);
    const QStringList shows = customShowNames(m_presentation->coreDocument());
    m_customShowCombo->clear();
    m_customShowCombo->addItems(shows);
    m_customShowCombo->setEnabled(!shows.isEmpty());
    m_customShowRadio->setEnabled(!shows.isEmpty());
    m_selectionRadio->setEnabled(!printJobOfWindow(m_presentation).choice.selected.empty());

    QAbstractButton *range = m_ranges->button(type);
    if (range == m_customShowRadio) {
        const WCHAR *name = nullptr;
        m_record->getCustomShowName(&name);
        m_customShowCombo->setCurrentIndex(shows.indexOf(toQString(name)));
    }
    // Falls back to all slides if the stored type has no button or its button is disabled, as when
    // the document has no custom shows or nothing is selected. The buttons must be enabled or
    // disabled before this.
    m_lastRange = range && range->isEnabled() ? range : m_allRadio;
    m_lastRange->setChecked(true);
    if (m_lastRange == m_slidesRadio) {
        m_slidesLine->setText(buildRangeText(m_record.get()));
        // m_lastRange is where numbersEdited returns when the numbers are erased, so it must not
        // be the button for numbers itself.
        m_lastRange = m_allRadio;
    }
}

HRESULT KPrintSettings::OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE)
{
    if (event & PresentationEvent::Closing) {
        // A dialog or page that nobody sees any more goes later, and the print system may answer before that.
        disconnect(KThreadingPrint::getInstance(), nullptr, this, nullptr);
        m_presentation->events().Unadvise(this);
        // The destructor and tryOut test for this.
        m_presentation = nullptr;
    } else if (event & PresentationEvent::PrintSettings && !m_isWriting) {
        // Skipped during the form's own writing: after the first option was put, rereading would
        // overwrite the controls whose values are still to be written.
        readOptions();
    }
    return S_OK;
}

bool KPrintSettings::mayPrint() const
{
    // 0 forbids printing, a positive number allows that many copies, and a negative one sets no
    // limit.
    return KPrintHelper::allowedCopies(m_presentation) != 0;
}

/// Who protects a document may allow a few copies of all of it, and nothing else.
bool KPrintSettings::isLimited() const
{
    return KPrintHelper::allowedCopies(m_presentation) > 0;
}

void KPrintSettings::limitCopies()
{
    if (!isLimited())
        return;
    // Lowering the maximum also lowers the value: 10 stored copies become 3 if 3 are allowed.
    // Paper, its source and the scaling are not in the list below and keep their state.
    m_numOfCopiesSpin->setMaximum(KPrintHelper::allowedCopies(m_presentation));
    m_allRadio->setChecked(true);
    for (QWidget *control : std::initializer_list<QWidget *> { m_sidesCombo, m_inverseChk, m_printWhatCombo, m_colorCombo,
             m_collateChk, m_frameSlidesChk, m_printHiddenChk, m_selectionRadio, m_curSlideRadio, m_customShowRadio,
             m_customShowCombo, m_slidesRadio, m_slidesLine, m_pick })
        control->setEnabled(false);
}

// ---- While people choose ----

void KPrintSettings::rangeClicked()
{
    QAbstractButton *now = m_ranges->checkedButton();
    if (now == m_slidesRadio) {
        m_slidesLine->setFocus();
    } else {
        m_slidesLine->clear();
        // Remembered for numbersEdited, which returns here when the numbers are erased.
        m_lastRange = now;
    }
    Q_EMIT changed();
}

// Typing a number selects the range of numbers, and erasing the last sign goes back to the range
// before. With "Current slide" chosen, typing "2" moves to the numbers and deleting it moves back
// to the current slide.
void KPrintSettings::numbersEdited(const QString &text)
{
    (text.isEmpty() ? m_lastRange : m_slidesRadio)->setChecked(true);
    Q_EMIT changed();
}

void KPrintSettings::pickSlides()
{
    const QString picked = pickSlideNumbers(m_presentation, m_slidesLine->text(), this);
    // Null leaves the form as it was, while an empty string that is not null is a result: it
    // clears the line and brings back the last range. setText sends no textEdited, so
    // numbersEdited is called by hand.
    if (picked.isNull())
        return;
    m_slidesLine->setText(picked);
    numbersEdited(picked);
}

int KPrintSettings::contentType() const
{
    // Holds for slides and outline too: the box is hidden then but has one entry with their type.
    return m_slidesPerPageCombo->currentData().toInt();
}

void KPrintSettings::contentChanged()
{
    const int what = m_printWhatCombo->currentIndex();
    m_slidesPerPageCombo->clear();
    for (const auto &content : kContents) {
        if (content.what == what)
            m_slidesPerPageCombo->addItem(content.slides ? QString::number(content.slides) : QString(), content.type);
    }
    // A row and not a type: the handouts in kContents run 1, 2, 3, 4, 6, so six slides stand in
    // row 4. A change to that order has to be followed here.
    constexpr int SixSlides = 4;
    m_slidesPerPageCombo->setCurrentIndex(what == Handouts ? SixSlides : 0);
    m_handoutNoteGroup->setTitle(what == Notes ? tr("Notes") : tr("Handouts"));
    m_handoutNoteGroup->setVisible(what == Handouts || what == Notes);
    showOrientation();
    m_frameSlidesChk->setEnabled(what != Outline);
    slidesPerPageChanged();
}

void KPrintSettings::slidesPerPageChanged()
{
    const int slides = m_slidesPerPageCombo->currentText().toInt();
    const bool hasOrder = slides > 3;
    for (QWidget *control : std::initializer_list<QWidget *> { m_orderLabel, m_horRadio, m_vertRadio })
        control->setEnabled(hasOrder);
    // Slides and outline have an empty text, which reads as 0; the picture needs at least one
    // place.
    m_perPageLabel->setPixmap(handoutPicture(qMax(1, slides), !m_vertRadio->isChecked(), m_perPageLabel->size()));
}

// ---- Into the presentation ----

void KPrintSettings::applyToPrintOptions()
{
    // Puts back the former value and not false, so the flag stays set when applyAll, which has set
    // it already, calls this.
    const QScopedValueRollback<bool> writing(m_isWriting, true);
    const int range = m_ranges->checkedId();
    int type = IPrintOption::PrintSlides;
    m_record->getOutputType(&type);
    if (contentType() != type) // else a preview would pass for people's choice of what a mailed file says
        m_options->put_OutputType(contentType());
    m_options->put_HandoutOrder(m_vertRadio->isChecked() ? IPrintOption::ColumnsFirst : IPrintOption::RowsFirst);
    m_options->put_PrintColorType(m_colorCombo->currentData().toInt());
    m_options->put_FrameSlides(triState(m_frameSlidesChk));
    m_options->put_FitToPage(triState(m_fitChk));
    m_options->put_PrintHiddenSlides(triState(m_printHiddenChk));
    m_record->setRangeType(range);
    if (range == IPrintOption::PrintNamedShow)
        m_record->setCustomShowName(wstr(m_customShowCombo->currentText()));
    // If the numbers cannot be parsed, ranges left from an earlier text are removed, so that a
    // preview does not show the slides of that text.
    tv_stdptr<IPrintRanges> ranges;
    if (range == IPrintOption::PrintSlideRange && !KPrintRangeParser(m_presentation, m_slidesLine->text()).parseAndApply(true)
        && SUCCEEDED(m_record->getPrintRanges(ranges.put())))
        ranges->clear();
}

/// What applyToPrintOptions writes.
static void copyPageOptions(IPrintOption *from, IPrintOption *to)
{
    // An option that applyToPrintOptions writes needs its pair here or a line below. Without one,
    // tryOut would leave the value it tried in the document.
    constexpr std::pair<HRESULT (IPrintOption::*)(int *), HRESULT (IPrintOption::*)(int)> kNumbers[] = {
        { &IPrintOption::getOutputType, &IPrintOption::setOutputType },
        { &IPrintOption::getPrintColorType, &IPrintOption::setPrintColorType },
        { &IPrintOption::getFrameSlides, &IPrintOption::setFrameSlides },
        { &IPrintOption::getFitToPage, &IPrintOption::setFitToPage },
        { &IPrintOption::getPrintHidden, &IPrintOption::setPrintHidden },
        { &IPrintOption::getRangeType, &IPrintOption::setRangeType },
    };
    for (const auto &[get, set] : kNumbers) {
        int value = 0;
        (from->*get)(&value);
        (to->*set)(value);
    }
    to->setStoredValue(IPrintOption::HandoutOrder, from->getStoredValue(IPrintOption::HandoutOrder));
    const WCHAR *what = nullptr, *show = nullptr;
    from->getPrintWhat(&what);
    to->setPrintWhatKeyword(what);
    from->getCustomShowName(&show);
    to->setCustomShowName(show);
    tv_stdptr<IPrintRanges> source, target;
    from->getPrintRanges(source.put());
    to->getPrintRanges(target.put());
    // Ranges are added one by one, so old ones must go first. For the same reason the two options
    // must be different objects, or this would empty the source.
    target->clear();
    tv_stdptr<IPrintRange> range;
    // getItem fails behind the last range, which ends the loop.
    for (int i = 0; SUCCEEDED(source->getItem(i, range.put())); ++i) {
        int start = 0, end = 0;
        range->getStart(&start);
        range->getEnd(&end);
        target->add(start, end, nullptr);
    }
}

void KPrintSettings::tryOut(const std::function<void()> &layOut)
{
    if (!m_presentation)
        return;
    // A separate object holds the former options. It covers the page options alone, as
    // applyToPrintOptions writes no others.
    const auto kept = zbase::adoptPtr<IPrintOption>(zbase::KComObject<KPrintOption>::create());
    copyPageOptions(m_record.get(), kept.get());
    int keepsOwn = 1;
    m_record->getKeepCurrent(&keepsOwn);
    m_record->setKeepCurrent(true); // else the document would count as changed
    applyToPrintOptions();
    // Has to read all it needs from the options before it returns, because they are restored right
    // after.
    layOut();
    m_record->setKeepCurrent(keepsOwn);
    copyPageOptions(kept.get(), m_record.get());
}

bool KPrintSettings::complain(const QString &text, QWidget *where)
{
    // The message box takes the focus, so the control gets it afterwards. The result is false for
    // the sake of callers that return it directly.
    m_presentation->application()->showMessageBox(text, BoxWarning);
    where->setFocus();
    if (auto *line = qobject_cast<QLineEdit *>(where))
        line->selectAll();
    return false;
}

bool KPrintSettings::validateInput()
{
    if (m_slidesRadio->isChecked()) {
        KPrintRangeParser parser(m_presentation, m_slidesLine->text());
        // Parses without applying; applyToPrintOptions does it again with true.
        if (!parser.parseAndApply(false))
            return complain(tr("Input is invalid."), m_slidesLine);
        if (!parser.confirmEndPageEmpty())
            return false;
    }
    // An empty name is PDF, which needs no printer.
    if (printer().isEmpty() || !zpt::findPrinterByName(printer()).isNull())
        return true;
    // Never on another one unasked: others may stand by it.
    complain(tr("An error occurred on printer %1 !").arg(printer()), m_printerCombo);
    // Looks for the printers again; when the answer comes, fillPrinters rebuilds the list.
    KThreadingPrint::getInstance()->start();
    return false;
}

void KPrintSettings::applyAll()
{
    const QScopedValueRollback<bool> writing(m_isWriting, true);
    const auto more = m_options.query<IKPrintOptionsInfo>();
    const int sides = m_sidesCombo->currentData().toInt();
    // For PDF the active printer, its sides and the paper source are left as they were.
    if (!printer().isEmpty()) {
        m_helper.SetActivePrinter(printer());
        // With manual duplex the device must print one side, as the flag below stands for turning
        // the paper by hand.
        m_helper.SetPrinterDuplex(printer(), sides == ByHand ? int(KDeviceMode::Simplex) : sides);
        m_record->setStoredValue(IPrintOption::PaperSource, m_pageSrcCombo->currentData().toInt());
    }
    more->SetDuplex(sides == ByHand);
    // fillPrinters and readOptions read this back to decide between PDF and a printer.
    more->SetPrintToFile(printer().isEmpty());
    more->SetReversePrint(m_inverseChk->isChecked());
    m_options->put_PrintCopies(m_numOfCopiesSpin->value());
    m_options->put_Collate(triState(m_collateChk));
    applyToPrintOptions();
}

HRESULT KPrintSettings::print()
{
    // Writes the form as it stands without checking it, so validateInput has to have returned true
    // before.
    applyAll();
    return printWithCurrentSettings(m_presentation);
}
