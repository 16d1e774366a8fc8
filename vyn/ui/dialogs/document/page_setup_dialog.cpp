/*
 * Lets people set the size of slides and of printed paper in centimetres, and passes on a new size
 * only where one was set. Each KPageSizeFields keeps a list, two sides and two radio buttons in
 * agreement: whatever is touched leads to follow(), which takes the sides as the truth and derives
 * the rest. KxPageSetupDlg fills two of them in dialogUpdate(), remembers what they show, and
 * compares with that in accept(). There the limits are checked and the way of scaling is asked for
 * before anything is written. KxVynScaleSlideModeDlg offers two ways of scaling as pictures and
 * leaves the choice in its user data.
 */
#include "vyn/ui/dialogs/document/page_setup_dialog.h"

#include "core/app/style/draw_help.h"
#include "core/app/style/style.h"
#include "core/app/widgets/combo_box.h"
#include "core/app/widgets/unit_edit.h"
#include "core/runtime/product.h"
#include "core/runtime/text_table.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/commands/design/page_setup.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

namespace {

// An inch has 1440 twips and 2.54 cm, so a centimetre has about 566.93. The model's sizes are
// divided by this for the fields and multiplied again in accept().
constexpr double TwipsPerCm = 1440 / 2.54;

struct SlideSize {
    const char *text;
    int kind; ///< as files store it
    double width, height;
};
// Three entries are 25.4 x 19.05, so a size alone can't name its entry and the stored kind is
// needed too. An entry's place here is also its place in the list: accept() and the phone handler
// index this table with it. The one entry that may be left out therefore has to stay last.
constexpr SlideSize kSlideSizes[] = { { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Fullscreen(4:3)"), 1, 25.4, 19.05 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Letter Paper(8.5x11 Inch)"), 2, 25.4, 19.05 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Ledger Paper(11x17 Inch)"), 8, 33.83, 25.37 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "A3 Paper(297x420 mm)"), 9, 35.56, 26.67 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "A4 Paper(210x297 mm)"), 3, 27.51, 19.05 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "B4(ISO) Paper(250x353 mm)"), 10, 30.07, 22.55 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "B5(ISO) Paper(176x250 mm)"), 11, 19.91, 14.93 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "35 mm Slide"), 4, 28.57, 19.05 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Overhead"), 5, 25.4, 19.05 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Banner"), 6, 20.32, 2.54 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Fullscreen(16:9)"), 17, 25.4, 14.29 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Fullscreen(16:10)"), 18, 25.4, 15.89 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Widescreen"), 101, 33.87, 19.05 },
    { QT_TRANSLATE_NOOP("KxDlgPageSetup", "Phonescreen(9:16)"), 102, 14.6, 25.96 } }; // only where people want it
constexpr int PhoneKind = 102;
constexpr int CustomKind = 7;

/// Rounding to the hundredths that people see makes no other size.
bool isSame(const QSizeF &a, const QSizeF &b)
{
    // The limit is a little above 0.01 so that a difference of one hundredth still passes in
    // floating point. 19200 twips are 33.867 cm, which counts as the 33.87 of Widescreen.
    return std::abs(a.width() - b.width()) < 0.011 && std::abs(a.height() - b.height()) < 0.011;
}

QString tr(const char *text)
{
    // The texts of the table are marked for this context. Inside the classes a plain tr() is the
    // class's own, with the class name as context, so the page setup dialog writes ::tr() to get
    // here.
    return QCoreApplication::translate("KxDlgPageSetup", text);
}

}

// ---- One size ----

KPageSizeFields::KPageSizeFields(QWidget *parent, double least, double most)
    : QObject(parent)
    , list(new KComboBoxEx(parent))
    , width(new KUnitCtrl(parent))
    , height(new KUnitCtrl(parent))
    , portrait(new QRadioButton(parent))
    , landscape(new QRadioButton(parent))
    , image(new QLabel(parent))
    , m_least(least)
    , m_most(most)
{
    const QString tip = tr("Enter %1 to %2 cm of value").arg(least).arg(most);
    for (KUnitCtrl *side : { width, height }) {
        // Too much stays as it was typed, until checkSize() finds it.
        constexpr double Endless = 9999;
        // Name, decimals, least, most and step, with least and most turned into the unit. For
        // slides, whose least is 2.54 cm, the inch entry becomes "in, 2, 1, 3936.61, 0.1".
        const auto unit = [&](const char *name, int decimals, double perCm, double step) {
            return QStringLiteral("%1, %2, %3, %4, %5").arg(QLatin1String(name)).arg(decimals).arg(least * perCm).arg(Endless * perCm).arg(step);
        };
        side->setUnits({ unit("cm", 2, 1, 0.1), unit("mm", 1, 10, 1), unit("in", 2, 1 / 2.54, 0.1), unit("pt", 1, 72 / 2.54, 6) });
        side->setCurrentUnitName(KUnitDefine::getInstance()->currentUnitName());
        side->setToolTip(tip);
        // What is being typed may pass through values beyond the limits, so only other changes are
        // pulled inside at once.
        connect(side, &KUnitCtrl::valueChanged, this, [this, side] {
            if (!side->isSignalFromEdit())
                keepsLimits(side);
            follow(-1);
        });
    }
    // Qt sends activated and clicked for a user's action, not for setCurrentIndex() or
    // setChecked(), so follow() can set these controls without starting choose() or turn().
    connect(list, qOverload<int>(&QComboBox::activated), this, &KPageSizeFields::choose);
    connect(portrait, &QRadioButton::clicked, this, &KPageSizeFields::turn);
    connect(landscape, &QRadioButton::clicked, this, &KPageSizeFields::turn);
}

void KPageSizeFields::setPresets(const QStringList &names, const QVector<QSizeF> &sizes, const QSizeF &custom)
{
    list->clear();
    list->addItems(names);
    list->addItem(tr("Custom"));
    m_sizes = sizes;
    // The list and m_sizes run in step, with the custom entry last in both; preset() and follow()
    // count on that.
    m_sizes.append(custom);
}

bool KPageSizeFields::keepsLimits(KUnitCtrl *side)
{
    // A difference below half a hundredth is let pass: with a most of 142.22, 142.224 stays and
    // 142.24 is cut.
    const double near = qBound(m_least, side->value(), m_most);
    if (std::abs(near - side->value()) < 0.005)
        return true;
    const QSignalBlocker quiet(side);
    side->setValue(near);
    return false;
}

bool KPageSizeFields::checkSize()
{
    for (KUnitCtrl *side : { width, height }) {
        if (keepsLimits(side))
            continue;
        // keepsLimits() corrects the side with its signals blocked, so list and picture have to be
        // brought along here. A second wrong side is found at the next call.
        follow(-1);
        side->setFocus();
        side->selectAllText();
        return false;
    }
    return true;
}

void KPageSizeFields::setNames(std::initializer_list<const char *> names)
{
    auto name = names.begin();
    for (QObject *control : std::initializer_list<QObject *> { list, width, height, portrait, landscape, image })
        control->setObjectName(QLatin1String(*name++));
}

QSizeF KPageSizeFields::size() const
{
    return { width->value(), height->value() };
}

int KPageSizeFields::preset() const
{
    // The last entry is the custom one and has no place in the caller's table, hence -1.
    return list->currentIndex() < m_sizes.size() - 1 ? list->currentIndex() : -1;
}

QSizeF KPageSizeFields::oriented(const QSizeF &size) const
{
    // It doesn't matter which way round a size is given: Banner, 20.32 x 2.54, turns into 2.54 x
    // 20.32 when portrait is checked, and a size stored upright lies when it isn't.
    const QSizeF lying(std::max(size.width(), size.height()), std::min(size.width(), size.height()));
    return portrait->isChecked() ? lying.transposed() : lying;
}

void KPageSizeFields::setSize(const QSizeF &centimetres, int preset)
{
    // Unblocked, the new width would be judged together with the old height, and a size from the
    // file could be cut to the limits before anybody touched it.
    const QSignalBlocker quietWidth(width), quietHeight(height);
    width->setValue(centimetres.width());
    height->setValue(centimetres.height());
    follow(preset);
}

/// The rest shows what the sizes say.
void KPageSizeFields::follow(int preset)
{
    // Equal sides count as landscape. The button has to be set before the search below, because
    // oriented() reads it.
    const bool isPortrait = width->value() < height->value();
    (isPortrait ? portrait : landscape)->setChecked(true);
    int found = m_sizes.size() - 1;
    // Going backwards leaves the first match in found: 25.4 x 19.05 gives Fullscreen(4:3), not
    // Letter or Overhead. Without a match it stays on the custom entry.
    for (int i = m_sizes.size() - 2; i >= 0; --i) {
        if (isSame(oriented(m_sizes[i]), size()))
            found = i;
    }
    // The wanted entry wins over the first match, but only while it really has this size, so a
    // Letter that was chosen stays Letter.
    list->setCurrentIndex(preset >= 0 && preset < m_sizes.size() && isSame(oriented(m_sizes[preset]), size()) ? preset : found);

    const qreal scale = image->devicePixelRatioF();
    const int side = qRound(KQIVStyle::dpiScaled(32));
    QPixmap page(QSize(side, side) * scale);
    page.setDevicePixelRatio(scale);
    page.fill(Qt::transparent);
    QPainter painter(&page);
    painter.setPen(image->palette().color(QPalette::WindowText));
    QRectF sheet(0, 0, isPortrait ? side * 0.6 : side * 0.85, isPortrait ? side * 0.85 : side * 0.6);
    sheet.moveCenter(QPointF(side, side) / 2);
    painter.drawRect(sheet);
    painter.drawText(sheet, Qt::AlignCenter, QStringLiteral("A"));
    image->setPixmap(page);
}

void KPageSizeFields::choose(int preset)
{
    // value() gives an empty size for an index outside the list. The paper's custom entry is empty
    // too, so choosing it leaves the sides alone.
    const QSizeF wanted = m_sizes.value(preset);
    if (!wanted.isEmpty())
        setSize(oriented(wanted), preset);
}

void KPageSizeFields::turn()
{
    // The button has changed already when this runs, so the sides are swapped only if they
    // disagree with it; clicking the checked one again does nothing.
    if (portrait->isChecked() != (width->value() < height->value()))
        setSize(size().transposed(), list->currentIndex());
}

// ---- The dialog ----

KxPageSetupDlg::KxPageSetupDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_slides(new KPageSizeFields(this, 2.54, 142.22))
    , m_paper(new KPageSizeFields(this, 0.26, 55.87))
    , m_firstNumber(new QSpinBox(this))
{
    setWindowTitle(::tr("Page Setup"));
    setWndClassName(this, "KxPageSetupDlg");
    m_firstNumber->setRange(0, 9999);
    m_firstNumber->setObjectName(QStringLiteral("dsbSlideStartNo"));
    m_slides->setNames({ "cbSlideSize", "ucSlideWidth", "ucSlideHeight", "rbSlideVertical", "rbSlideHorizontal", "lSlideImage" });
    m_paper->setNames({ "cbPaperSize", "ucPaperWidth", "ucPaperHeight", "rbPaperVertical", "rbPaperHorizontal", "lPaperImage" });

    const auto sizeGroup = [this](const char *title, KPageSizeFields *fields, const char *width, const char *height) {
        auto *group = new QGroupBox(::tr(title), this);
        auto *grid = new QGridLayout(group);
        grid->addWidget(fields->list, 0, 0, 1, 2);
        int row = 1;
        for (const auto &[text, field] : { std::pair(width, fields->width), std::pair(height, fields->height) }) {
            auto *label = new QLabel(::tr(text), group);
            label->setBuddy(field);
            grid->addWidget(label, row, 0);
            grid->addWidget(field, row++, 1);
        }
        grid->setColumnStretch(1, 1);
        return group;
    };
    const auto turnGroup = [this](const char *title, KPageSizeFields *fields, const char *portrait, const char *landscape) {
        // The layout moves both buttons into this box. Radio buttons exclude one another among
        // siblings, so each pair needs a box of its own.
        auto *group = new QGroupBox(::tr(title), this);
        auto *grid = new QGridLayout(group);
        fields->portrait->setText(::tr(portrait));
        fields->landscape->setText(::tr(landscape));
        grid->addWidget(fields->image, 0, 0, 2, 1);
        grid->addWidget(fields->portrait, 0, 1);
        grid->addWidget(fields->landscape, 1, 1);
        grid->setColumnStretch(1, 1);
        group->setMinimumWidth(group->fontMetrics().horizontalAdvance(group->title()) + KQIVStyle::dpiScaled(24));
        return group;
    };
    QGroupBox *slides = sizeGroup("&Slides size", m_slides, "&Width:", "&Height:");
    auto *number = new QLabel(::tr("&Number slides from:"), slides);
    number->setBuddy(m_firstNumber);
    auto *slidesGrid = static_cast<QGridLayout *>(slides->layout());
    slidesGrid->addWidget(number, 3, 0);
    slidesGrid->addWidget(m_firstNumber, 3, 1);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *grid = new QGridLayout(this);
    grid->addWidget(slides, 0, 0);
    grid->addWidget(turnGroup("Slides", m_slides, "Po&rtrait", "&Landscape"), 0, 1);
    grid->addWidget(sizeGroup("&Paper size", m_paper, "W&idth:", "H&eight:"), 1, 0);
    grid->addWidget(turnGroup("Notes, handouts and outline", m_paper, "P&ortrait", "L&andscape"), 1, 1);
    grid->addWidget(buttons, 2, 0, 1, 2);
    grid->setSizeConstraint(QLayout::SetFixedSize);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_slides->list, qOverload<int>(&QComboBox::activated), this, [this](int preset) {
        // choose() was connected earlier and has run by now. For the custom entry preset() is -1,
        // so the table isn't read at its index, which can lie one past the end.
        const bool isPhone = m_slides->preset() == preset && kSlideSizes[preset].kind == PhoneKind;
        if (isPhone) // upright, whatever the slides were
            m_slides->setSize({ kSlideSizes[preset].width, kSlideSizes[preset].height }, preset);
    });
}

int KxPageSetupDlg::dialogType() const
{
    return PageSetupDialog;
}

HRESULT KxPageSetupDlg::dialogUpdate()
{
    const auto info = zbase::queryInterface<IKPresentationInfo>(objParam());
    m_presentation = dynamic_cast<KVPresentation *>(info.get());
    if (!m_presentation || !m_presentation->model())
        return E_FAIL;
    QStringList names;
    QVector<QSizeF> sizes;
    int kind = CustomKind, preset = -1, first = 1;
    m_presentation->model()->pageSetup()->getSlideSizeKind(&kind);
    for (const SlideSize &size : kSlideSizes) {
        if (size.kind == PhoneKind && !zrt::product::isThaiFeatureOpen())
            continue;
        if (size.kind == kind)
            preset = sizes.size();
        names.append(::tr(size.text));
        sizes.append({ size.width, size.height });
    }
    m_slides->setPresets(names, sizes, { 29.7, 21 });
    m_slides->setSize(slideSize(m_presentation->model()) / TwipsPerCm, preset);

    const KPrintHelper printers(m_presentation.get());
    names.clear(), sizes.clear();
    for (const QPageSize &size : printers.GetPaperSizes(printers.GetActivePrinter())) {
        names.append(size.name());
        sizes.append(size.size(QPageSize::Millimeter) / 10);
    }
    m_paper->setPresets(names, sizes, {});
    // The paper lies as the notes do, which the ribbon may have turned without it.
    const QSizeF paper = paperSize(m_presentation->model()) / TwipsPerCm, notes = notesSize(m_presentation->model());
    // Only which side is longer is compared, so the notes can stay in twips while the paper is in
    // centimetres.
    const bool isTurned = (notes.width() < notes.height()) != (paper.width() < paper.height());
    m_paper->setSize(isTurned ? paper.transposed() : paper);

    m_presentation->model()->pageSetup()->getFirstSlideNumber(&first);
    m_firstNumber->setValue(first);
    // Read back from the fields rather than the model, so that rounding in a field doesn't look
    // like a change in accept().
    m_slidesBefore = m_slides->size();
    m_paperBefore = m_paper->size();
    return S_OK;
}

void KxPageSetupDlg::accept()
{
    IPresentation *presentation = m_presentation ? m_presentation->model() : nullptr;
    if (!presentation)
        return reject();
    // Other programs' posters are a hair wider than what can be chosen here, and stay so.
    const bool isResized = !isSame(m_slides->size(), m_slidesBefore), isPaperOther = !isSame(m_paper->size(), m_paperBefore);
    // A size nobody changed isn't checked. When a check fails, the dialog stays open with the
    // corrected side in focus.
    if ((isResized && !m_slides->checkSize()) || (isPaperOther && !m_paper->checkSize()))
        return;
    ScaleSlideMode mode = ScaleSlideMode::EnsureFit;
    // Nothing has been written yet, so giving no answer just leads back to the dialog.
    if (isResized && !askScaleMode(&mode))
        return;
    IPageSetup *setup = presentation->pageSetup();
    setup->setFirstSlideNumber(m_firstNumber->value());
    const auto twips = [](const QSizeF &centimetres) {
        return QSizeF(qRound(centimetres.width() * TwipsPerCm), qRound(centimetres.height() * TwipsPerCm));
    };
    // Slides last: their old size brings back all that changes with them.
    if (isPaperOther)
        resizePaper(presentation, twips(m_paper->size()));
    if (isResized && resizeSlidesWithBox(presentation, twips(m_slides->size()), mode) != S_OK)
        return reject();
    // This is written without a resize too: going from Fullscreen(4:3) to Letter Paper changes no
    // side, asks nothing, and still turns kind 1 into 2.
    setup->setSlideSizeKind(m_slides->preset() < 0 ? CustomKind : kSlideSizes[m_slides->preset()].kind);
    KxShellDialog::accept();
}

// ---- How to scale ----

/// A wide slide on a narrower page: cut off at both sides, or smaller with room above and below.
static QPixmap pictureOf(ScaleSlideMode mode, const KSkinColors &colors)
{
    const int width = px(120), height = px(90);
    QPixmap picture(px(155), height);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRect page((picture.width() - width) / 2, 0, width - 1, height - 1);
    // If px() didn't scale, Maximize would give 154 x 89 around a page of 119 x 89, about 17 over
    // at each side, and EnsureFit 119 x 67, with 11 left above and below.
    const QSize content = mode == ScaleSlideMode::Maximize ? QSize(picture.width() - 1, height - 1) : QSize(width - 1, height * 3 / 4);
    QRect slide(QPoint(), content);
    slide.moveCenter(page.center());
    painter.fillRect(page, Qt::white);
    QColor fill = colors.accent;
    fill.setAlpha(60);
    painter.setPen(QPen(colors.accent, 1, Qt::DashLine));
    painter.setBrush(fill);
    painter.drawRect(slide);
    painter.setBrush(colors.accent);
    painter.setPen(Qt::NoPen);
    for (const double part : { 0.2, 0.45, 0.65 })
        painter.drawRect(QRectF(slide.left() + slide.width() * 0.12, slide.top() + slide.height() * part, slide.width() * (part < 0.3 ? 0.5 : 0.76), slide.height() * 0.08));
    painter.setBrush(Qt::NoBrush);
    painter.setPen(colors.text);
    painter.drawRect(page);
    return picture;
}

KxVynScaleSlideModeDlg::KxVynScaleSlideModeDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Scale Slide Mode"));
    setWndClassName(this, "KxVynScaleSlideModeDlg");
    auto *text = new QLabel(tr("You are scaling to a new slide size. Would you like to maximize the size of your content, or scale "
                               "it down to ensure it will fit on the new slide ?"), this);
    text->setWordWrap(true);
    text->setMinimumWidth(KQIVStyle::dpiScaled(360));
    auto *buttons = new QDialogButtonBox(this);
    auto *pictures = new QHBoxLayout;
    const auto add = [&](const QString &name, ScaleSlideMode mode) {
        // Text button and picture share this. The mode is written before accept(), so it is in
        // place when the dialog closes; Cancel leaves the value as it was.
        const auto choose = [this, mode] {
            if (userData())
                *static_cast<ScaleSlideMode *>(userData()) = mode;
            accept();
        };
        connect(buttons->addButton(name, QDialogButtonBox::AcceptRole), &QPushButton::clicked, this, choose);
        auto *picture = new QPushButton(this);
        picture->setIcon(pictureOf(mode, KAppSkin::instance()->colors()));
        picture->setIconSize({ px(155), px(90) });
        picture->setFixedSize(px(180), px(120));
        picture->setToolTip(withoutAccessKey(name));
        connect(picture, &QPushButton::clicked, this, choose);
        auto *caption = new QLabel(picture->toolTip(), this);
        caption->setAlignment(Qt::AlignHCenter);
        auto *choice = new QVBoxLayout;
        choice->setSpacing(px(2));
        choice->addWidget(picture);
        choice->addWidget(caption);
        pictures->addLayout(choice);
        return picture;
    };
    // add() returns the picture so that this one can be the button that Enter presses.
    add(tr("&Maximize"), ScaleSlideMode::Maximize)->setDefault(true);
    add(tr("&Ensure Fit"), ScaleSlideMode::EnsureFit);
    connect(buttons->addButton(tr("&Cancel"), QDialogButtonBox::RejectRole), &QPushButton::clicked, this, &QDialog::reject);
    auto *column = new QVBoxLayout(this);
    column->addWidget(text);
    column->addLayout(pictures);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
}

int KxVynScaleSlideModeDlg::dialogType() const
{
    return ScaleSlidesDialog;
}
