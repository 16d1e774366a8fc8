/*
 * Builds and runs the controls for the fill of the selected items: a row of type buttons above a
 * stack with one page for each type. Edits go through slots into changeFill, which alters a copy
 * of each item's own fill, sets it back as one undoable change and then calls onUpdateDataRequest.
 * That reads the target again, picks the button and page, and fills the controls from the first
 * item's fill, with a mixed state where colours or solid transparency differ. The class's FillType
 * numbers serve as button ids, as page indexes and as indexes into kTypes, so these orders must
 * agree. Dragging is put between begin and end of a shared guard, to make one undo step of it.
 */
#include "core/app/taskpane/format_fill.h"

#include "core/app/application/application.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/gallery/gradient_button.h"
#include "core/app/style/draw_help.h"
#include "core/app/widgets/format_controls.h"
#include "core/app/widgets/grid.h"
#include "core/app/widgets/spin_box.h"
#include "core/app/widgets/widgets.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/gradients.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/textures.h"
#include "core/layer/format_guard.h"
#include "core/paint/variant_image.h"
#include "core/runtime/log.h"

#include <QButtonGroup>
#include <QClipboard>
#include <QDial>
#include <QFormLayout>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QPainter>
#include <QPixmap>

using namespace drawing;

namespace {

/// In the order of the buttons.
constexpr drawing::FillType kTypes[] = { FillNone, FillSolid, FillGradient, FillPicture, FillPattern, FillBackground };

// An entry for one ready-made texture, numbered from 1. Its picture file is loaded at the first
// painting and kept, so building the list reads no files for entries that nobody scrolls to.
class TextureItem : public KGalleryModelAbstractItem {
public:
    TextureItem(KGalleryAbstractModel *model, int texture)
        : KGalleryModelAbstractItem(model)
        , m_texture(texture)
    {
        const QString name = presetTextureDisplayName(presetTextureName(texture));
        setText(name);
        setDetail(name);
    }
    QSize sizeHint(ViewType) const override { return { px(44), px(44) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        if (m_sample.isNull())
            m_sample = QPixmap(textureFile(m_texture));
        const QRect box = rect.adjusted(px(3), px(3), -px(3), -px(3));
        // Tiled and not scaled, so the entry shows the texture in its own size, as far as the box
        // has room.
        painter->drawTiledPixmap(box, m_sample);
        KDrawHelper::drawBorder(painter, box, KAppSkin::instance()->colors().line);
    }

private:
    const int m_texture;
    QPixmap m_sample; ///< read when it is first seen
};

/// A picture that the document has already.
class OwnPictureItem : public KGalleryModelAbstractItem {
public:
    // The entry keeps its own reference to the picture, so the atom lives at least as long as the
    // entry.
    OwnPictureItem(KGalleryAbstractModel *model, BlipAtomPtr picture)
        : KGalleryModelAbstractItem(model)
        , picture(std::move(picture))
    {
    }
    QSize sizeHint(ViewType) const override { return { px(44), px(44) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QRect box = rect.adjusted(px(3), px(3), -px(3), -px(3));
        // Scaled once for the first box that is painted and reused from then on.
        if (m_sample.isNull())
            m_sample = picture->image().toImage(box.size()).scaled(box.size(), Qt::KeepAspectRatio, Qt::SmoothTransformation);
        // Keeping the proportions can leave the sample narrower or lower than the box, so it is
        // centred there.
        QRect place(QPoint(), m_sample.size());
        place.moveCenter(box.center());
        painter->drawImage(place, m_sample);
        KDrawHelper::drawBorder(painter, box, KAppSkin::instance()->colors().line);
    }
    const BlipAtomPtr picture;

private:
    QImage m_sample;
};

/// The ready-made ones, and behind them the document's own pictures for as long as the list is seen.
class TextureModel : public KGalleryAbstractModel {
public:
    // The store is asked for through a function, as the target may be another one each time the
    // list opens.
    TextureModel(KGalleryComboBox *box, std::function<IKPictureStore *()> store)
        : KGalleryAbstractModel(nullptr, box)
        , m_store(std::move(store))
    {
        setColumns(6);
        // Texture n stands at index n - 1. The click handler and the showing of the current
        // texture both count on this, so nothing may be inserted before these entries.
        for (int texture = 1; texture <= TextureCount; ++texture)
            addElement(new TextureItem(this, texture));
        // Queued, so the entries go after the handlers that are running have returned. A click on
        // one of the document's pictures may still be using its entry when the list closes.
        connect(box, &KGalleryComboBox::popupHidden, this, &TextureModel::dropOwnPictures, Qt::QueuedConnection);
    }
    bool prepareItems() override
    {
        // Whatever an earlier opening left is removed first; otherwise the same pictures would be
        // listed twice.
        dropOwnPictures();
        // A null store stays null through the cast, and the list then holds the ready-made
        // textures alone.
        auto *store = dynamic_cast<PictureStore *>(m_store());
        for (const BlipAtomPtr &picture : store ? store->pictures() : std::vector<BlipAtomPtr>()) {
            // Pictures that are ready-made textures are in the list already, and those without a
            // readable image would give an empty entry.
            if (textureOf(picture.get()) < 1 && !picture->image().isNull())
                addElement(new OwnPictureItem(this, picture));
        }
        return false;
    }

private:
    void dropOwnPictures()
    {
        // Removing from the end leaves the ready-made entries and their indexes untouched.
        while (count() > TextureCount)
            removeElement(count() - 1);
    }
    const std::function<IKPictureStore *()> m_store;
};

// The pointer to member picks the side. The rectangle is read, changed in that one side and set
// back, so the other three keep their values; 25 percent becomes 0.25.
void setOffset(Fill &fill, double RelativeRectangle::*side, int percent)
{
    RelativeRectangle offsets = fill.stretchRectangle();
    offsets.*side = percent / 100.0;
    fill.setStretchRectangle(offsets);
}

}

// TextureItem is local to this file; this is how other galleries get such an entry.
KGalleryModelAbstractItem *createTextureItem(KGalleryAbstractModel *model, int texture)
{
    return new TextureItem(model, texture);
}

KxFormatGroupContent_Fill::KxFormatGroupContent_Fill(KxFormattingTp *pane, QWidget *parent)
    : KxFormatGroupContent(pane, parent)
{
}

/// Where pictures go that the fill shall get.
static IKPictureStore *picturesFor(const FormatTargetPtr &target)
{
    // The store of the first item's host is used, and the one picture made there then goes to all
    // items that are changed.
    return pictureStoreOf(firstOf(target.get(), FormatReach::AsSelected, [](FormatItem &item) { return item.host(); }));
}

void KxFormatGroupContent_Fill::initUi()
{
    // Running twice would create a second set of controls and connect them as well.
    if (m_initialised)
        return;
    KxFormatGroupContent::initUi();
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(4), px(4), px(10));
    column->setSpacing(px(6));
    m_types = new QButtonGroup(this);
    // The constants here are the group's own FillType and not the drawing layer's. kTypes
    // translates between the two by position.
    const struct {
        FillType type;
        const char *text;
    } types[] = {
        { NoFill, QT_TR_NOOP("&No fill") },
        { SolidFill, QT_TR_NOOP("&Solid fill") },
        { GradientFill, QT_TR_NOOP("&Gradient fill") },
        { PictureFill, QT_TR_NOOP("&Picture or texture fill") },
        { PatternFill, QT_TR_NOOP("P&attern fill") },
        { BackgroundFill, QT_TR_NOOP("Slide &background fill") },
    };
    for (const auto &type : types) {
        auto *button = new KRadioButton(tr(type.text), this);
        m_types->addButton(button, type.type);
        column->addWidget(button);
    }
    m_hideBackground = new KCheckBox(tr("&Hide background graphics"), this);
    m_hideBackground->setVisible(false);
    column->addWidget(m_hideBackground);
    // Page numbers equal the button ids: 0 is empty for no fill, then 1 solid, 2 gradient, 3
    // picture, 4 pattern, and 5 is empty again for the slide's background. A page added in between
    // would shift all that follow.
    m_pages = new KFitStackedWidget(this);
    m_pages->addWidget(new QWidget);
    for (QWidget *page : { solidPage(), gradientPage(), picturePage(), patternPage() })
        m_pages->addWidget(page);
    m_pages->addWidget(new QWidget);
    column->addWidget(m_pages);
    // idClicked comes from clicks and not from setChecked, so showing a type doesn't apply it. The
    // page is turned first, because a picture fill may have to wait there until a picture is
    // chosen.
    connect(m_types, &QButtonGroup::idClicked, this, [this](int type) {
        setCurrentFillType(FillType(type));
        cbFillTypeCurrentIndexChanged(FillType(type));
    });
    connect(m_hideBackground, &QCheckBox::clicked, this, [this] { cbHideBackgroundStateChanged(m_hideBackground->checkState()); });
}

namespace {
QFormLayout *formOf(QWidget *page)
{
    auto *form = new QFormLayout(page);
    form->setContentsMargins(0, px(6), 0, 0);
    form->setSpacing(px(8));
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    return form;
}

// Returns the widget it was given, so that a control can be created, sized and stored in one
// expression.
template <class W>
W *fixed(W *widget)
{
    widget->setFixedWidth(px(110));
    return widget;
}

// Works for any control with dragStarted and dragEnded. The values in between are still applied
// one by one; begin and end only gather them into one undo step.
template <class Percent>
void oneStepForDragging(Percent *control)
{
    QObject::connect(control, &Percent::dragStarted, control, [] { KFormatStaticTransGuard::instance().begin(KxApplication::coreApplication()); });
    QObject::connect(control, &Percent::dragEnded, control, [] { KFormatStaticTransGuard::instance().end(true); });
}
}

QWidget *KxFormatGroupContent_Fill::solidPage()
{
    auto *page = new QWidget;
    QFormLayout *form = formOf(page);
    m_color = fixed(new KColorCombobox(page));
    // An automatic colour is offered for backgrounds only; setSolidAuto can change this later and
    // gives the entry its colour.
    m_color->getAutoColor()->setVisible(optionPaneType() == FormatOptionBackground);
    m_color->getSnapperColorItem()->setVisible(true);
    m_transparency = new KFormatPercent(0, 100, page);
    oneStepForDragging(m_transparency);
    form->addRow(tr("&Color"), m_color);
    form->addRow(tr("&Transparency"), m_transparency);
    connect(m_color, &KColorCombobox::currentColorChanged, this, [this](const KThemeColorItem &color) { cbSolidColorCurrentColorChanged(color); });
    connect(m_transparency, &KFormatPercent::valueEdited, this, [this](int value) { sbSolidTransparencyValueChanged(value); });
    return page;
}

QWidget *KxFormatGroupContent_Fill::gradientPage()
{
    auto *page = new QWidget;
    QFormLayout *form = formOf(page);
    auto *styles = new QHBoxLayout;
    styles->setSpacing(px(4));
    // The kind is also the index into m_gradients, which show uses to find the button again. A
    // null slot marks a button that acts on a plain click, without an entry to choose.
    const struct {
        int kind;
        const char *tip;
        void (KxFormatGroupContent_Fill::*slot)(int);
    } buttons[] = {
        { LinearGradient, QT_TR_NOOP("Gradient Linear"), &KxFormatGroupContent_Fill::gradientLinearItemSelected },
        { RadialGradient, QT_TR_NOOP("Gradient Radial"), &KxFormatGroupContent_Fill::gradientRadialItemSelected },
        { RectangularGradient, QT_TR_NOOP("Gradient Rect"), &KxFormatGroupContent_Fill::gradientRectItemSelected },
        { PathGradient, QT_TR_NOOP("Gradient Path"), nullptr },
    };
    for (const auto &spec : buttons) {
        auto *button = new KFormatPopupButton(page);
        initGradientButton(button, spec.kind);
        button->setToolTip(tr(spec.tip));
        styles->addWidget(button);
        m_gradients[spec.kind] = button;
        // The slot pointer is captured by value, since the table is gone once this method returns.
        if (spec.slot)
            connect(button, &KFormatPopupButton::indexClicked, this, [this, slot = spec.slot](int index) { (this->*slot)(index); });
        else
            connect(button, &QToolButton::clicked, this, [this] { gradientPathClicked(); });
    }
    styles->addStretch();
    m_dial = new QDial(page);
    // 359 and 0 are neighbours on the wrapped dial, so 360 isn't needed as a value of its own.
    m_dial->setRange(0, 359);
    m_dial->setWrapping(true);
    m_dial->setFixedSize(px(30), px(30));
    m_angle = new KDoubleSpinBoxBase(page);
    m_angle->setRange(0, 359.9);
    m_angle->setDecimals(1);
    m_angle->setSingleStep(5);
    m_angle->setSuffix(QStringLiteral("\u00B0"));
    m_angle->setKeyboardTracking(false);
    auto *angle = new QHBoxLayout;
    angle->addWidget(m_dial);
    angle->addWidget(m_angle, 1);
    m_stops = new KGradientStopsPanel(page);
    m_rotate = new KCheckBox(tr("&Rotate with shape"), page);
    const auto label = [page](const QString &text, QWidget *buddy) {
        auto *label = new QLabel(text, page);
        label->setBuddy(buddy);
        return label;
    };
    form->addRow(label(tr("St&yle"), m_gradients[LinearGradient]), styles);
    form->addRow(label(tr("&Angle"), m_angle), angle);
    form->addRow(new QLabel(tr("Gradient stops"), page));
    form->addRow(m_stops);
    form->addRow(m_rotate);
    for (KFormatPopupButton *button : m_gradients) {
        // The model gets a function and not a copy, so it can ask for the stops that the panel
        // holds at that time. Buttons without a model are passed over.
        if (button->model())
            button->model()->setGradientStopsListFunc([this] { return m_stops->getStops(); });
    }

    connect(m_dial, &QDial::sliderPressed, this, [] { KFormatStaticTransGuard::instance().begin(KxApplication::coreApplication()); });
    connect(m_dial, &QDial::sliderReleased, this, [] { KFormatStaticTransGuard::instance().end(true); });
    // valueChanged also comes when show sets the dial. Without the check, an angle of 45.5 would
    // be shown as 45 on the dial and at once written back as 45.
    connect(m_dial, &QDial::valueChanged, this, [this](int value) {
        if (!m_showing)
            dialValueChanged(value);
    });
    connect(m_angle, &KDoubleSpinBoxBase::valueEdited, this, [this](double value) { dsbGradientAngleValueChanged(value); });
    connect(m_stops, &KGradientStopsPanel::dragStarted, this, [] { KFormatStaticTransGuard::instance().begin(KxApplication::coreApplication()); });
    connect(m_stops, &KGradientStopsPanel::dragEnded, this, [] { KFormatStaticTransGuard::instance().end(true); });
    // Six kinds of change are told apart by the panel, but all of their slots end in writeStops,
    // which writes the full list.
    connect(m_stops, &KGradientStopsPanel::stopAdded, this, [this](const KGradientStopProxy &stop, int i) { gradientStopsStopAdded(stop, i); });
    connect(m_stops, &KGradientStopsPanel::stopRemoved, this, [this](const KGradientStopProxy &stop, int i) { gradientStopsStopRemoved(stop, i); });
    connect(m_stops, &KGradientStopsPanel::stopColorChange, this, [this](int i, const KThemeColorItem &color) { gradientStopsStopColorChange(i, color); });
    connect(m_stops, &KGradientStopsPanel::stopPositionChange, this, [this](int i, double at) { gradientStopsStopPositionChange(i, at); });
    connect(m_stops, &KGradientStopsPanel::stopTransparencyChange, this, [this](int i, double clear) { gradientStopsStopTransparencyChange(i, clear); });
    connect(m_stops, &KGradientStopsPanel::stopBrightnessChange, this, [this](int i, double light) { gradientStopsStopBrightnessChange(i, light); });
    connect(m_rotate, &QCheckBox::clicked, this, [this](bool on) { changeFill([=](Fill &fill) { fill.setRotateWithShape(on); }); });
    return page;
}

QWidget *KxFormatGroupContent_Fill::picturePage()
{
    auto *page = new QWidget;
    QFormLayout *form = formOf(page);
    auto *file = new KLiteButton(tr("&File..."), page), *clipboard = new KLiteButton(tr("&Clipboard"), page);
    auto *sources = new QHBoxLayout;
    sources->addWidget(file);
    sources->addWidget(clipboard);
    m_textures = fixed(new KGalleryComboBox(page));
    // target() is evaluated when the list is opened, not now, when the page is only being built.
    auto *textures = new TextureModel(m_textures, [this] { return picturesFor(target()); });
    m_textures->setModel(textures);
    // Six columns of 44, the width of an entry, and 12 more: 276 before scaling. It goes with
    // setColumns(6) in TextureModel.
    m_textures->setPopupWidth(px(6 * 44 + 12));
    connect(m_textures, &KGalleryComboBox::indexClicked, this, [this, textures](KGalleryModelAbstractItem *item) {
        // An own picture brings its atom with it. For the others the index gives the texture:
        // entry 0 is texture 1.
        if (const auto *own = dynamic_cast<OwnPictureItem *>(item))
            changeFill([&](Fill &fill) { fill = filledWith(own->picture.get(), true); }, FormatReach::AsSelected);
        else
            cbTextureIndexClicked(textures->indexOf(item) + 1);
    });
    m_pictureTransparency = new KFormatPercent(0, 100, page);
    oneStepForDragging(m_pictureTransparency);
    m_tiled = fixed(new KFormatComboBox(page));
    // The index is used as a yes or no: 0 stretches, anything else tiles.
    m_tiled->addItems({ tr("Stretch"), tr("Tile") });
    form->addRow(new QLabel(tr("Insert picture from"), page));
    form->addRow(sources);
    form->addRow(tr("Text&ure"), m_textures);
    form->addRow(tr("&Transparency"), m_pictureTransparency);
    form->addRow(tr("Placement"), m_tiled);

    m_stretchRows = new QWidget(page);
    QFormLayout *stretch = formOf(m_stretchRows);
    const char *sides[] = { QT_TR_NOOP("Offset &left"), QT_TR_NOOP("Offset &right"), QT_TR_NOOP("Offset t&op"), QT_TR_NOOP("Offset &bottom") };
    void (KxFormatGroupContent_Fill::*const moved[])(int) = { &KxFormatGroupContent_Fill::sbPicOffsetLeftValueChanged,
        &KxFormatGroupContent_Fill::sbPicOffsetRightValueChanged, &KxFormatGroupContent_Fill::sbPicOffsetTopValueChanged,
        &KxFormatGroupContent_Fill::sbPicOffsetBottomValueChanged };
    // Labels, slots and m_offsets run left, right, top, bottom, and show fills the boxes in that
    // order too.
    for (int i = 0; i < 4; ++i) {
        m_offsets[i] = fixed(new KDoubleSpinBoxBase(m_stretchRows));
        m_offsets[i]->setRange(-100, 100);
        m_offsets[i]->setSuffix(QStringLiteral("%"));
        m_offsets[i]->setDecimals(0);
        stretch->addRow(tr(sides[i]), m_offsets[i]);
        connect(m_offsets[i], &KDoubleSpinBoxBase::valueEdited, this, [this, slot = moved[i]](double value) { (this->*slot)(int(value)); });
    }

    m_tileRows = new QWidget(page);
    QFormLayout *tile = formOf(m_tileRows);
    const char *tiles[] = { QT_TR_NOOP("Offset &X"), QT_TR_NOOP("Offset &Y"), QT_TR_NOOP("&Scale X"), QT_TR_NOOP("Sc&ale Y") };
    void (KxFormatGroupContent_Fill::*const changed[])(double) = { &KxFormatGroupContent_Fill::dsbTilePicOffsetXValueChanged,
        &KxFormatGroupContent_Fill::dsbTilePicOffsetYValueChanged, &KxFormatGroupContent_Fill::sbTilePicScaleXValueChanged,
        &KxFormatGroupContent_Fill::sbTilePicScaleYValueChanged };
    for (int i = 0; i < 4; ++i) {
        m_tile[i] = fixed(new KDoubleSpinBoxBase(m_tileRows));
        // The first two rows are offsets in points, the last two are scales in percent. A scale
        // starts at 1, so these boxes can't write a ratio of 0.
        m_tile[i]->setRange(i < 2 ? -1584 : 1, i < 2 ? 1584 : 400);
        m_tile[i]->setSuffix(i < 2 ? tr(" pt") : QStringLiteral("%"));
        m_tile[i]->setDecimals(i < 2 ? 1 : 0);
        m_tile[i]->setKeyboardTracking(false);
        tile->addRow(tr(tiles[i]), m_tile[i]);
        connect(m_tile[i], &KDoubleSpinBoxBase::valueEdited, this, [this, slot = changed[i]](double value) { (this->*slot)(value); });
    }
    m_alignment = fixed(new KFormatComboBox(m_tileRows));
    // The index is cast straight to RectangleAlignment, and below to TileFlipMode, so the entries
    // must keep the order of those enums.
    m_alignment->addItems({ tr("Top left"), tr("Top"), tr("Top right"), tr("Left"), tr("Center"), tr("Right"), tr("Bottom left"), tr("Bottom"), tr("Bottom right") });
    m_mirror = fixed(new KFormatComboBox(m_tileRows));
    m_mirror->addItems({ tr("None"), tr("Horizontal"), tr("Vertical"), tr("Both") });
    tile->addRow(tr("Ali&gnment"), m_alignment);
    tile->addRow(tr("&Mirror type"), m_mirror);
    // Both sets of rows are in the form; show leaves visible the one that goes with stretching or
    // tiling.
    form->addRow(m_stretchRows);
    form->addRow(m_tileRows);

    connect(file, &QPushButton::clicked, this, [this] { pbFromFileClicked(); });
    connect(clipboard, &QPushButton::clicked, this, [this] { pbFromClipboardClicked(); });
    connect(m_pictureTransparency, &KFormatPercent::valueEdited, this, [this](int value) { sbPicAndTextureTransparencyValueChanged(value); });
    connect(m_tiled, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { cbTilePicAsTureOrFillCurrentIndexChanged(index); });
    connect(m_alignment, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { cbPicAlignmentCurrentIndexChanged(index); });
    connect(m_mirror, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { cbPicMirrorTypeCurrentIndexChanged(index); });
    return page;
}

QWidget *KxFormatGroupContent_Fill::patternPage()
{
    auto *page = new QWidget;
    QFormLayout *form = formOf(page);
    m_patterns = new KPatternGrid(page);
    m_patterns->setCellSize(QSize(26, 22));
    m_patterns->setAccessibleName(tr("Pattern"));
    m_fore = fixed(new KColorCombobox(page));
    m_back = fixed(new KColorCombobox(page));
    m_fore->getAutoColor()->setVisible(false);
    m_back->getAutoColor()->setVisible(false);
    form->addRow(m_patterns);
    form->addRow(tr("Fore&ground"), m_fore);
    form->addRow(tr("&Background"), m_back);
    // The cell that the signal reports isn't used; the grid is asked which pattern is selected
    // now.
    connect(m_patterns, &KGridCtrlEx::cellSelected, this, [this] { cbPatternIndexClicked(m_patterns->selectedPattern()); });
    connect(m_fore, &KColorCombobox::currentColorChanged, this, [this](const KThemeColorItem &color) { cbPatternForegroundCurrentColorChanged(color); });
    connect(m_back, &KColorCombobox::currentColorChanged, this, [this](const KThemeColorItem &color) { cbPatternBackgroundCurrentColorChanged(color); });
    return page;
}

// --- Showing

bool KxFormatGroupContent_Fill::offers(drawing::FillType type) const
{
    // The background shows through shapes only.
    return type != FillBackground || pane()->formatTypes() == FormatTypes(FormatShape);
}

void KxFormatGroupContent_Fill::setCurrentFillType(FillType type)
{
    // Callers may come before initUi has made the buttons.
    if (!m_types)
        return;
    QAbstractButton *button = m_types->button(type);
    // An exclusive group doesn't let its checked button be cleared. For MixedFill no button has
    // that id, button is null, and all of them end up unchecked.
    m_types->setExclusive(false);
    for (QAbstractButton *other : m_types->buttons())
        other->setChecked(other == button);
    m_types->setExclusive(true);
    // MixedFill has no page of its own and borrows the empty first one.
    m_pages->setCurrentIndex(type == MixedFill ? 0 : int(type));
}

// Like the two setters after it, does nothing until initUi has created the box.
void KxFormatGroupContent_Fill::setHideBackgroundVisible(bool visible)
{
    if (m_hideBackground)
        m_hideBackground->setVisible(visible);
}

void KxFormatGroupContent_Fill::setHideBackgroundEnable(bool enabled)
{
    if (m_hideBackground)
        m_hideBackground->setEnabled(enabled);
}

// setChecked doesn't emit clicked, so setting the box from code doesn't run
// cbHideBackgroundStateChanged.
void KxFormatGroupContent_Fill::setHideBackgroundChecked(bool checked)
{
    if (m_hideBackground)
        m_hideBackground->setChecked(checked);
}

void KxFormatGroupContent_Fill::setSolidAuto(bool visible, const QColor &color)
{
    if (!m_color)
        return;
    m_color->getAutoColor()->setVisible(visible);
    // The cast relies on entry 0 of the automatic group being a KxAutoColorItem.
    static_cast<KxAutoColorItem *>(m_color->getAutoColor()->item(0))->setColor({ color, true });
}

// Only true has an effect; for false the colour shown is left to updateSolidColor.
void KxFormatGroupContent_Fill::setSolidAutoChecked(bool checked)
{
    if (m_color && checked)
        m_color->setCurrentColor(static_cast<KxAutoColorItem *>(m_color->getAutoColor()->item(0))->getColor(), false);
}

// Hidden or unbuilt groups read nothing. The type comes first, as it decides which page is seen;
// show then fills that page from the first fill, and updateSolidColor does the solid one.
void KxFormatGroupContent_Fill::onUpdateDataRequest()
{
    if (!m_initialised || !isVisible())
        return;
    const bool usable = hasTarget();
    setEnabled(usable);
    if (!usable)
        return;
    updateFillType();
    show(shownFill());
    updateSolidColor();
}

Fill KxFormatGroupContent_Fill::shownFill() const
{
    return firstOf(target().get(), FormatReach::Owners, [](FormatItem &item) { return item.fill(); });
}

void KxFormatGroupContent_Fill::updateFillType()
{
    // Visibility is decided anew each time, since the background entry depends on what kinds of
    // object are selected.
    for (QAbstractButton *button : m_types ? m_types->buttons() : QList<QAbstractButton *>())
        button->setVisible(offers(kTypes[m_types->id(button)]));
    const FormatTargetPtr items = target();
    Common<int> type;
    // With nothing to read, the buttons and the page stay as they are.
    if (!items || !commonOf(*items, FormatReach::Owners, &type, [](FormatItem &item) { return int(item.fill().type()); }))
        return;
    // The position in kTypes is the group's own number: FillGradient is found at 2, which is
    // GradientFill. Differing types, and types that the table doesn't have, show as mixed.
    const auto *found = std::find(std::begin(kTypes), std::end(kTypes), type.value);
    setCurrentFillType(type.mixed || found == std::end(kTypes) ? MixedFill : FillType(found - kTypes));
}

// Goes by the first fill and leaves the solid page alone if that one isn't solid.
void KxFormatGroupContent_Fill::updateSolidColor()
{
    const Fill fill = shownFill();
    if (fill.type() != FillSolid)
        return;
    showColor(m_color, [](const Fill &own) { return own.color(); });
    // The fill stores opacity and the control shows its opposite: 0.75 becomes 25.
    m_solidTransparency = float(100 - 100 * fill.color().opacity());
    // Compared apart from the colour, so equal colours with different transparency show the colour
    // and a mixed transparency.
    Common<double> opacity;
    commonOf(*target(), FormatReach::Owners, &opacity, [](FormatItem &item) { return double(item.fill().color().opacity()); });
    opacity.mixed ? m_transparency->setMixed() : m_transparency->setValue(qRound(m_solidTransparency));
}

/// Nothing where they differ: whoever takes the first one's colour then wants it for all.
void KxFormatGroupContent_Fill::showColor(KColorCombobox *box, Color (*get)(const Fill &))
{
    Common<Color> color;
    commonOf(*target(), FormatReach::Owners, &color, [get](FormatItem &item) {
        Color own = get(item.fill());
        // Opacity is levelled for the comparison: red at 50% and red at 100% count as one colour
        // here.
        own.setOpacity(1);
        return own;
    });
    color.mixed ? box->setMixed() : void(box->setCurrentColor(get(shownFill()), false));
}

// Takes the fill as an argument, so it can also present one that no item has, as
// cbFillTypeCurrentIndexChanged does. Cases end in break and not in return, because m_showing has
// to be cleared at the end.
void KxFormatGroupContent_Fill::show(const Fill &fill)
{
    m_showing = true;
    switch (fill.type()) {
    case FillGradient: {
        m_stops->refresh(fromStops(fill.stops()));
        const int kind = KxGradientModel::kindOf(fill);
        // Selections are cleared on all buttons first; otherwise a button of another kind would
        // keep the mark of an earlier fill.
        for (KFormatPopupButton *button : m_gradients) {
            button->setState(button == m_gradients[kind]);
            button->clearSelectItem();
        }
        // Radial and rectangular entries differ in where their focus lies, so the focus tells
        // which entry is current.
        if (kind == RadialGradient || kind == RectangularGradient)
            m_gradients[kind]->model()->setCurrentIndex(KxGradientModel::indexOfFocus(fill.focusRectangle()));
        // Only a linear gradient has a direction to turn.
        m_dial->setEnabled(kind == LinearGradient);
        m_angle->setEnabled(kind == LinearGradient);
        m_dial->setValue(int(fill.linearAngle().degree()));
        m_angle->setValue(fill.linearAngle().degree());
        m_rotate->setChecked(fill.rotateWithShape());
        break;
    }
    case FillPattern:
        // The grid paints its samples in the colours of the first fill, even where the colour
        // boxes below show a mixed state.
        m_patterns->setForegroundColor(KThemeColorItem(fill.color()).toQColor());
        m_patterns->setBackgroundColor(KThemeColorItem(fill.backgroundColor()).toQColor());
        m_patterns->setPatternTypeSelect(fill.pattern());
        showColor(m_fore, [](const Fill &own) { return own.color(); });
        showColor(m_back, [](const Fill &own) { return own.backgroundColor(); });
        break;
    case FillPicture: {
        // Transparency of a picture is an effect on the blip: an amount of 0.7 shows as 30, and no
        // such effect means 0.
        const auto *clear = fill.blip().effects().find<AlphaModulateFixedEffect>();
        m_pictureTransparency->setValue(clear ? qRound(100 - 100 * clear->amount) : 0);
        // Texture 3 selects entry 2. A picture that is no ready-made texture gives 0 or less and
        // ends at -1, no entry.
        m_textures->setCurrentIndex(qMax(-1, textureOf(fill.blip().blipAtom()) - 1), false);
        m_tiled->setCurrentIndex(fill.isStretched() ? 0 : 1);
        m_stretchRows->setVisible(fill.isStretched());
        m_tileRows->setVisible(!fill.isStretched());
        const RelativeRectangle offsets = fill.stretchRectangle();
        const double sides[] = { offsets.left, offsets.right, offsets.top, offsets.bottom };
        for (int i = 0; i < 4; ++i)
            m_offsets[i]->setValue(qRound(sides[i] * 100));
        // Offsets are turned from EMU into points and ratios into percent, in the order of the
        // boxes in m_tile.
        const double tile[] = { fill.tileHorizontalOffset() / EmuPerPoint, fill.tileVerticalOffset() / EmuPerPoint, fill.tileHorizontalRatio() * 100,
            fill.tileVerticalRatio() * 100 };
        for (int i = 0; i < 4; ++i)
            m_tile[i]->setValue(tile[i]);
        m_alignment->setCurrentIndex(fill.tileAlignment());
        m_mirror->setCurrentIndex(fill.tileFlip());
        break;
    }
    // Solid fills are shown by updateSolidColor; no fill and the slide's background have empty
    // pages.
    default: break;
    }
    m_showing = false;
}

// --- Writing

void KxFormatGroupContent_Fill::changeFill(const std::function<void(Fill &)> &change, FormatReach reach)
{
    // For changes that need the fill alone. It wraps them for the other overload, so the writing
    // itself is in one place.
    changeFill([&](Fill &fill, FormatItem &) { change(fill); }, reach);
}

void KxFormatGroupContent_Fill::changeFill(const std::function<void(Fill &, FormatItem &)> &change, FormatReach reach)
{
    // Every item starts from its own fill, so a change of one property leaves the others as they
    // were on each. The item is passed along for changes that depend on its size.
    KxFormatGroupContent::change(KxFormattingTp::tr("Fill Effects"), reach, [&](FormatItem &item) {
        Fill fill = item.fill();
        change(fill, item);
        item.setFill(fill);
    });
    // Shows what the items hold after the change, which can differ from what was typed or chosen.
    onUpdateDataRequest();
}

void KxFormatGroupContent_Fill::sbSolidTransparencyValueChanged(int value)
{
    m_solidTransparency = float(value);
    // Converting first makes every item solid, whatever it had before. 25 percent becomes an
    // opacity of 0.75; the colour is otherwise kept.
    changeFill([=](Fill &fill) {
        fill = converted(fill, FillSolid);
        Color color = fill.color();
        color.setOpacity(1 - value / 100.0);
        fill.setColor(color);
    });
}

void KxFormatGroupContent_Fill::sbPicAndTextureTransparencyValueChanged(int value)
{
    // Doesn't convert, unlike the solid slot. 40 becomes an amount of 0.6, and 0 removes the
    // effect instead of storing one that changes nothing.
    changeFill([=](Fill &fill) {
        Effects &effects = fill.mutableBlip().mutableEffects();
        if (value)
            effects.replaceFirst(new AlphaModulateFixedEffect(1 - value / 100.0));
        else
            effects.removeAll(AlphaModulateFixedEffect::TypeCode);
    });
}

void KxFormatGroupContent_Fill::cbFillTypeCurrentIndexChanged(FillType type)
{
    // A picture must be chosen first; until then the fill stays.
    if (type == PictureFill && !shownFill().blip().blipAtom())
        return show(Fill(FillPicture));
    changeFill([=](Fill &fill) { fill = converted(fill, kTypes[type]); }, FormatReach::AsSelected);
}

void KxFormatGroupContent_Fill::cbSolidColorCurrentColorChanged(KThemeColorItem color)
{
    // A new colour keeps each item's own transparency. The opacity is read after the conversion
    // and before setColor replaces it; an empty colour counts as opaque.
    changeFill([&](Fill &fill) {
        fill = converted(fill, FillSolid);
        color.setOpacity(fill.color().isEmpty() ? 1 : fill.color().opacity());
        fill.setColor(color);
    });
}

void KxFormatGroupContent_Fill::dialValueChanged(int value)
{
    dsbGradientAngleValueChanged(value);
}

void KxFormatGroupContent_Fill::dsbGradientAngleValueChanged(double value)
{
    // Typing an angle also makes the gradient linear, whatever shape it had, because the angle
    // belongs to that shade type.
    changeFill([=](Fill &fill) {
        fill = converted(fill, FillGradient);
        fill.setShadeType(ShadeLinear);
        fill.setLinearAngle(PositiveFixedAngle::fromDegree(value));
    });
}

// The stops are read from the panel once, before the change: its refresh fills the panel again
// from the items. All items get the same full list, even if their stops differed before.
void KxFormatGroupContent_Fill::writeStops()
{
    const GradientStops stops = toStops(m_stops->getStops());
    changeFill([&](Fill &fill) {
        fill = converted(fill, FillGradient);
        fill.setStops(stops);
    });
}

// This and the next five slots ignore their arguments, as the panel already holds the new state.
void KxFormatGroupContent_Fill::gradientStopsStopAdded(KGradientStopProxy, int)
{
    writeStops();
}

void KxFormatGroupContent_Fill::gradientStopsStopRemoved(KGradientStopProxy, int)
{
    writeStops();
}

void KxFormatGroupContent_Fill::gradientStopsStopColorChange(int, KThemeColorItem)
{
    writeStops();
}

void KxFormatGroupContent_Fill::gradientStopsStopPositionChange(int, double)
{
    writeStops();
}

void KxFormatGroupContent_Fill::gradientStopsStopTransparencyChange(int, double)
{
    writeStops();
}

void KxFormatGroupContent_Fill::gradientStopsStopBrightnessChange(int, double)
{
    writeStops();
}

void KxFormatGroupContent_Fill::cbPatternIndexClicked(int hatch)
{
    // Items of another type become pattern fills here, so one click gives all of them the same
    // pattern; their colours are whatever the conversion yields.
    changeFill([=](Fill &fill) {
        fill = converted(fill, FillPattern);
        fill.setPattern(PresetPattern(hatch));
    });
}

void KxFormatGroupContent_Fill::cbPatternForegroundCurrentColorChanged(KThemeColorItem color)
{
    // Unlike a solid colour, the chosen one is set as it is, without taking over the item's
    // opacity.
    changeFill([&](Fill &fill) {
        fill = converted(fill, FillPattern);
        fill.setColor(color);
    });
}

void KxFormatGroupContent_Fill::cbPatternBackgroundCurrentColorChanged(KThemeColorItem color)
{
    changeFill([&](Fill &fill) {
        fill = converted(fill, FillPattern);
        fill.setBackgroundColor(color);
    });
}

// The four offset slots differ only in the side. They set the offset on the fill as it is, with no
// conversion.
void KxFormatGroupContent_Fill::sbPicOffsetLeftValueChanged(int value)
{
    changeFill([=](Fill &fill) { setOffset(fill, &RelativeRectangle::left, value); });
}

void KxFormatGroupContent_Fill::sbPicOffsetRightValueChanged(int value)
{
    changeFill([=](Fill &fill) { setOffset(fill, &RelativeRectangle::right, value); });
}

void KxFormatGroupContent_Fill::sbPicOffsetTopValueChanged(int value)
{
    changeFill([=](Fill &fill) { setOffset(fill, &RelativeRectangle::top, value); });
}

void KxFormatGroupContent_Fill::sbPicOffsetBottomValueChanged(int value)
{
    changeFill([=](Fill &fill) { setOffset(fill, &RelativeRectangle::bottom, value); });
}

void KxFormatGroupContent_Fill::cbTilePicAsTureOrFillCurrentIndexChanged(int index)
{
    // Needs the item as well, since switching between stretching and tiling takes the room that
    // the item offers.
    changeFill([=](Fill &fill, FormatItem &item) { setTiled(fill, index != 0, item.room()); });
}

void KxFormatGroupContent_Fill::dsbTilePicOffsetXValueChanged(double value)
{
    // Points become EMU: 2.5 is stored as 31750.
    changeFill([=](Fill &fill) { fill.setTileHorizontalOffset(value * EmuPerPoint); });
}

void KxFormatGroupContent_Fill::dsbTilePicOffsetYValueChanged(double value)
{
    changeFill([=](Fill &fill) { fill.setTileVerticalOffset(value * EmuPerPoint); });
}

void KxFormatGroupContent_Fill::sbTilePicScaleXValueChanged(double value)
{
    // The fill holds a ratio, so 150 percent is stored as 1.5.
    changeFill([=](Fill &fill) { fill.setTileHorizontalRatio(value / 100); });
}

void KxFormatGroupContent_Fill::sbTilePicScaleYValueChanged(double value)
{
    changeFill([=](Fill &fill) { fill.setTileVerticalRatio(value / 100); });
}

void KxFormatGroupContent_Fill::cbPicAlignmentCurrentIndexChanged(int index)
{
    changeFill([=](Fill &fill) { fill.setTileAlignment(RectangleAlignment(index)); });
}

void KxFormatGroupContent_Fill::cbPicMirrorTypeCurrentIndexChanged(int index)
{
    changeFill([=](Fill &fill) { fill.setTileFlip(TileFlipMode(index)); });
}

// texture counts from 1. If the texture can't be created, the fills stay as they are and no undo
// step is made.
void KxFormatGroupContent_Fill::cbTextureIndexClicked(int texture)
{
    BlipAtomPtr picture;
    if (SUCCEEDED(createTexture(picturesFor(target()), texture, picture.put())))
        changeFill([&](Fill &fill) { fill = filledWith(picture.get(), true); }, FormatReach::AsSelected);
}

// Takes either a file or an image: a path wins, and an empty path means that the image is used.
// The picture is created once, before any item changes, so a failure leaves all fills as they
// were.
void KxFormatGroupContent_Fill::usePicture(const QString &path, const QImage &image)
{
    IKPictureStore *pictures = picturesFor(target());
    // Without a target whose host has a store there is nowhere to put the picture.
    if (!pictures)
        return;
    BlipAtomPtr atom;
    const HRESULT hr = path.isEmpty() ? pictures->createFromImage(BlipPng, image, atom.put())
                                      : pictures->createFromFile(1, path, atom.put());
    if (FAILED(hr) || !atom) {
        tellNoPicture(path);
        return;
    }
    changeFill([&](Fill &fill, FormatItem &item) {
        // An item that has a picture fill already keeps its placement and transparency settings
        // where possible; any other starts with a fresh, stretched one.
        if (fill.type() != FillPicture) {
            fill = Fill(FillPicture);
            fill.setStretched(true);
        }
        fill.setBlip(Blip(atom.get()));
        // The crop was made for the previous picture and would cut the new one at the wrong
        // places.
        fill.setSourceRectangle({});
        // Has to follow the new blip and the cleared crop, as it fits the fill in its present
        // state to the item.
        if (fill.isStretched())
            fitInto(item, fill);
    }, FormatReach::AsSelected);
}

void KxFormatGroupContent_Fill::pbFromFileClicked()
{
    // An empty path means that no file was chosen, and nothing happens.
    const QString path = promptPictureFileName(this);
    if (!path.isEmpty())
        usePicture(path, {});
}

void KxFormatGroupContent_Fill::pbFromClipboardClicked()
{
    // The image is null when the clipboard holds no picture, such as after copying text.
    const QImage image = QGuiApplication::clipboard()->image();
    if (!image.isNull())
        usePicture({}, image);
}

void KxFormatGroupContent_Fill::gradientLinearItemSelected(int index)
{
    // The conversion gives fills of other types stops to work with; apply then sets the direction
    // that the chosen entry stands for.
    changeFill([=](Fill &fill) {
        fill = converted(fill, FillGradient);
        KxGradientModel::apply(fill, LinearGradient, index);
    });
}

void KxFormatGroupContent_Fill::gradientRadialItemSelected(int index)
{
    changeFill([=](Fill &fill) {
        fill = converted(fill, FillGradient);
        KxGradientModel::apply(fill, RadialGradient, index);
    });
}

void KxFormatGroupContent_Fill::gradientRectItemSelected(int index)
{
    changeFill([=](Fill &fill) {
        fill = converted(fill, FillGradient);
        KxGradientModel::apply(fill, RectangularGradient, index);
    });
}

// This kind has no list of entries, so the index is fixed at 0.
void KxFormatGroupContent_Fill::gradientPathClicked()
{
    changeFill([](Fill &fill) {
        fill = converted(fill, FillGradient);
        KxGradientModel::apply(fill, PathGradient, 0);
    });
}
