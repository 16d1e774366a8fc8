#include "vyn/ui/dialogs/print/print_panel.h"

#include "core/app/application/idle.h"
#include "core/app/command/command_factory.h"
#include "core/app/popup/popup.h"
#include "core/app/style/style.h"
#include "core/paint/painter_ext.h"
#include "core/paint/printer.h"
#include "vyn/api/application/application.h"
#include "vyn/api/presentation/output/output.h"
#include "vyn/api/presentation/output/print_out.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QVBoxLayout>
#include <QWheelEvent>

using zbase::tv_stdptr;

namespace {

const struct {
    int value;
    const char *name;
} kSheets[] = {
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
const struct {
    int value;
    const char *name;
} kRanges[] = {
    { IPrintOption::PrintAll, QT_TRANSLATE_NOOP("KxPrintPanel", "All slides") },
    { IPrintOption::PrintCurrent, QT_TRANSLATE_NOOP("KxPrintPanel", "Current slide") },
    { IPrintOption::PrintSelection, QT_TRANSLATE_NOOP("KxPrintPanel", "Selected slides") },
    { IPrintOption::PrintSlideRange, QT_TRANSLATE_NOOP("KxPrintPanel", "These slides:") },
};
const char *const kColors[] = { QT_TRANSLATE_NOOP("KxPrintPanel", "Colour"),
    QT_TRANSLATE_NOOP("KxPrintPanel", "Shades of grey"), QT_TRANSLATE_NOOP("KxPrintPanel", "Black and white") };

int px(int size)
{
    return qRound(KQIVStyle::dpiScaled(size));
}

tv_stdptr<IPrintOption> optionsOf(KVPresentation *presentation)
{
    tv_stdptr<IPrintOption> options;
    presentation->coreDocument()->getPrintOptions(options.put());
    return options;
}

const KCommandRegistration<KxVynRbFileMenuPrintPopupPaneCommand> s_command(u"KxVynRbFileMenuPrintPopupPaneCommand");

}

std::vector<std::pair<int, int>> parsePrintRange(const QString &text)
{
    std::vector<std::pair<int, int>> ranges;
    for (const QString &part : text.split(QLatin1Char(','), Qt::SkipEmptyParts)) {
        bool isFirst = false, isLast = false;
        const int first = part.section(QLatin1Char('-'), 0, 0).trimmed().toInt(&isFirst);
        const int last = part.section(QLatin1Char('-'), -1).trimmed().toInt(&isLast);
        if (!isFirst || !isLast || part.count(QLatin1Char('-')) > 1)
            return {};
        ranges.emplace_back(first, last);
    }
    return ranges;
}

KxPrintPanel::KxPrintPanel(KVPresentation *presentation, QWidget *parent)
    : QWidget(parent)
    , m_presentation(presentation)
    , m_printer(new QComboBox(this))
    , m_what(new QComboBox(this))
    , m_range(new QComboBox(this))
    , m_color(new QComboBox(this))
    , m_copies(new QSpinBox(this))
    , m_numbers(new QLineEdit(this))
    , m_frame(new QCheckBox(tr("Frame around slides"), this))
    , m_fit(new QCheckBox(tr("Fill the paper"), this))
    , m_hidden(new QCheckBox(tr("Hidden slides too"), this))
    , m_preview(new QLabel(this))
    , m_position(new QLabel(this))
    , m_print(new QPushButton(tr("Print"), this))
{
    for (const QString &name : zav_qt::QPrinterInfo::availablePrinterNames())
        m_printer->addItem(name, name);
    m_printer->addItem(tr("Into a PDF file"));
    m_printer->setCurrentIndex(std::max(0, m_printer->findData(zav_qt::QPrinterInfo::defaultPrinterName())));
    for (const auto &sheet : kSheets)
        m_what->addItem(tr(sheet.name), sheet.value);
    for (const auto &range : kRanges)
        m_range->addItem(tr(range.name), range.value);
    for (const char *color : kColors)
        m_color->addItem(tr(color));
    m_copies->setRange(1, 999);
    m_numbers->setPlaceholderText(tr("1-3, 7"));
    m_print->setDefault(true);
    m_print->setMinimumHeight(px(34));

    auto *title = new QLabel(tr("Print"), this);
    QFont large = title->font();
    large.setPointSizeF(large.pointSizeF() * 1.6);
    title->setFont(large);
    auto *form = new QFormLayout;
    form->setVerticalSpacing(px(8));
    form->addRow(tr("Printer"), m_printer);
    form->addRow(tr("Copies"), m_copies);
    form->addRow(tr("What"), m_what);
    form->addRow(tr("Slides"), m_range);
    form->addRow(QString(), m_numbers);
    form->addRow(tr("Colours"), m_color);
    form->addRow(QString(), m_frame);
    form->addRow(QString(), m_fit);
    form->addRow(QString(), m_hidden);

    auto *left = new QVBoxLayout;
    left->addWidget(title);
    left->addSpacing(px(12));
    left->addWidget(m_print);
    left->addSpacing(px(12));
    left->addLayout(form);
    left->addStretch(1);

    auto *back = new QPushButton(QStringLiteral("‹"), this), *next = new QPushButton(QStringLiteral("›"), this);
    for (QPushButton *button : { back, next })
        button->setFixedWidth(px(32));
    m_preview->setAlignment(Qt::AlignCenter);
    m_preview->setMinimumSize(px(200), px(200));
    m_preview->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    m_position->setAlignment(Qt::AlignCenter);
    m_position->setMinimumWidth(px(80));
    auto *pager = new QHBoxLayout;
    pager->addStretch(1);
    pager->addWidget(back);
    pager->addWidget(m_position);
    pager->addWidget(next);
    pager->addStretch(1);
    auto *right = new QVBoxLayout;
    right->addWidget(m_preview, 1);
    right->addLayout(pager);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(px(32), px(28), px(24), px(20));
    layout->setSpacing(px(32));
    layout->addLayout(left);
    layout->addLayout(right, 1);

    readOptions();
    applyOptions();
    for (QComboBox *box : { m_what, m_range, m_color })
        connect(box, qOverload<int>(&QComboBox::activated), this, &KxPrintPanel::applyOptions);
    for (QCheckBox *box : { m_frame, m_fit, m_hidden })
        connect(box, &QCheckBox::clicked, this, &KxPrintPanel::applyOptions);
    connect(m_numbers, &QLineEdit::textEdited, this, &KxPrintPanel::applyOptions);
    connect(m_print, &QPushButton::clicked, this, &KxPrintPanel::print);
    connect(back, &QPushButton::clicked, this, [this] { showPage(m_page - 1); });
    connect(next, &QPushButton::clicked, this, [this] { showPage(m_page + 1); });
}

void KxPrintPanel::readOptions()
{
    const auto options = optionsOf(m_presentation);
    int what = 1, range = 1, color = 1, frame = 0, fit = 0, hidden = 1;
    options->getOutputType(&what);
    options->getRangeType(&range);
    options->getPrintColorType(&color);
    options->getFrameSlides(&frame);
    options->getFitToPage(&fit);
    options->getPrintHidden(&hidden);
    m_what->setCurrentIndex(std::max(0, m_what->findData(what)));
    m_range->setCurrentIndex(std::max(0, m_range->findData(range)));
    m_color->setCurrentIndex(color - 1);
    m_frame->setChecked(frame != 0);
    m_fit->setChecked(fit != 0);
    m_hidden->setChecked(hidden != 0);
}

void KxPrintPanel::applyOptions()
{
    const auto options = optionsOf(m_presentation);
    const int range = m_range->currentData().toInt();
    options->setOutputType(m_what->currentData().toInt());
    options->setRangeType(range);
    options->setPrintColorType(m_color->currentIndex() + 1);
    options->setFrameSlides(m_frame->isChecked());
    options->setFitToPage(m_fit->isChecked());
    options->setPrintHidden(m_hidden->isChecked());
    m_numbers->setVisible(range == IPrintOption::PrintSlideRange);
    tv_stdptr<IPrintRanges> ranges;
    if (range == IPrintOption::PrintSlideRange && SUCCEEDED(options->getPrintRanges(ranges.put()))) {
        ranges->clear();
        for (const auto &[first, last] : parsePrintRange(m_numbers->text()))
            ranges->add(first, last, nullptr);
    }
    m_pages.reset();
    _vyCreatePrintService(m_presentation->model(), printJobOfWindow(m_presentation), m_pages.put());
    showPage(m_page);
}

void KxPrintPanel::showPage(int page)
{
    const int count = m_pages ? m_pages->GetPageCount() : 0;
    m_print->setEnabled(count > 0);
    m_position->setText(count ? tr("%1 of %2").arg(std::clamp(page, 0, count - 1) + 1).arg(count) : tr("No slides"));
    if (!count) {
        m_preview->clear();
        return;
    }
    m_page = std::clamp(page, 0, count - 1);
    const QSizeF paper = m_pages->GetPageSize();
    const QSize size = paper.scaled(m_preview->size() - QSize(px(8), px(8)), Qt::KeepAspectRatio).toSize();
    if (size.isEmpty())
        return;
    zpt::ImagePainter painter(size.width(), size.height(), 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setupPageCoordinate();
    const double zoom = size.width() * 15.0 / paper.width(); // 15 twips are a pixel of the picture
    painter.scale(zoom, zoom);
    m_pages->DrawPage(m_page, &painter);
    painter.resetTransform();
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(Qt::NoBrush);
    painter->drawRect(0, 0, size.width() - 1, size.height() - 1);
    painter.end();
    m_preview->setPixmap(QPixmap::fromImage(painter.image()));
}

void KxPrintPanel::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    showPage(m_page);
}

void KxPrintPanel::wheelEvent(QWheelEvent *event)
{
    showPage(m_page + (event->angleDelta().y() < 0 ? 1 : -1));
}

void KxPrintPanel::print()
{
    PrinterChoice choice;
    choice.printer = m_printer->currentData().toString();
    choice.copies = m_copies->value();
    choice.showProgress = true;
    if (choice.printer.isEmpty()) {
        choice.file = QFileDialog::getSaveFileName(this, tr("Print into a File"), QString(), tr("PDF document (*.pdf)"));
        if (choice.file.isEmpty())
            return;
        if (!choice.file.endsWith(QLatin1String(".pdf"), Qt::CaseInsensitive))
            choice.file += QLatin1String(".pdf");
    }
    if (printByUser(m_presentation, printJobOfWindow(m_presentation), choice) == S_OK) {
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
