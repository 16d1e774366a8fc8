/*
 * Drop-down galleries of the format pane that show what the target has now and apply what is
 * chosen. Opening a popup for effects or fills first marks the entry matching the target. A choice
 * passes through itemChosen() to the group content, which changes the target's items. The boxes
 * keep no format of their own: they read the target again when they paint, open or appear. Their
 * content may be missing, so it is tested before use.
 */
#include "core/app/taskpane/format_boxes.h"

#include "core/app/gallery/colors.h"
#include "core/app/gallery/gradient_stops.h"
#include "core/app/gallery/shape_galleries.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/draw_help.h"
#include "core/app/taskpane/format_fill.h"
#include "core/drawing/gradients.h"
#include "core/drawing/shape.h"
#include "core/drawing/textures.h"
#include "core/layer/change_hints.h"
#include "core/paint/hatch.h"
#include "core/text/text_frame_property.h"

#include <QPainter>

using namespace drawing;

namespace {
// The closed part of the box. It casts its box to KxGalleryFormatCombobox unchecked, so no other
// kind of box may own it. A disabled box stays blank.
class Face : public KGalleryComboBoxLineWidget {
public:
    using KGalleryComboBoxLineWidget::KGalleryComboBoxLineWidget;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        if (isEnabled())
            static_cast<KxGalleryFormatCombobox *>(m_box)->paintFace(
                &painter, rect().adjusted(0, px(3), -px(2), -px(3)));
    }
};
}

KxGalleryFormatCombobox::KxGalleryFormatCombobox(KxFormatGroupContent *content, QWidget *parent)
    : KGalleryComboBox(parent)
    , m_content(content)
{
    // Has to be set before the connection below, which uses lineWidget() as the receiver. The
    // signal then repaints the face with the target's new values.
    setLineWidget(new Face(this));
    if (content && content->pane())
        connect(content->pane(), &KxFormattingTp::updateDataRequest, lineWidget(), QOverload<>::of(&QWidget::update));
}

QSize KxGalleryFormatCombobox::sizeHint() const
{
    return QSize(px(85), px(22));
}

KxPresetsCombobox::KxPresetsCombobox(bool text, KxFormatGroupContent *content, KEffectKind kind, QWidget *parent)
    : KxGalleryFormatCombobox(content, parent)
    , m_presets(effectPresets(kind))
    , m_text(text)
{
    auto *model = new KGalleryAbstractModel(nullptr, this);
    // itemChosen() uses the model's index as a place in m_presets, so both must keep the same
    // order.
    addEffectItems(model, m_presets, text);
    setModel(model, {}, true);
    setMaxViewNum(16);
    // Allows 62 for each column and 24 besides: 4 columns give 272.
    setPopupWidth(px(model->columns() * 62 + 24));
}

// With several shapes selected, the first one that answers stands for all of them.
EffectList KxPresetsCombobox::getShapeEffect()
{
    const FormatTargetPtr items = m_content ? m_content->target() : nullptr;
    return firstOf(items.get(), FormatReach::AsSelected, [](FormatItem &item) { return item.effects(); });
}

void KxPresetsCombobox::paintFace(QPainter *painter, const QRect &rect)
{
    KShapeSample sample;
    sample.effects = getShapeEffect();
    // Shadows and glows reach beyond the shape, so painting is held to the face. The shape itself
    // takes the middle third of the width.
    painter->setClipRect(rect);
    sample.paint(
        painter, QRectF(rect).adjusted(rect.width() / 3.0, px(3), -rect.width() / 3.0, -px(4)), 0.5 * KQIVStyle::dpi());
}

void KxPresetsCombobox::showPopup()
{
    model()->setCurrentIndex(presetOf(m_presets, getShapeEffect()));
    KxGalleryFormatCombobox::showPopup();
}

// Each item's own effects are read, changed and written back, rather than one list being copied to
// all items.
void KxPresetsCombobox::applyEffect(const std::function<void(EffectList &)> &change)
{
    if (!m_content)
        return;
    m_content->change(KxFormattingTp::tr("Shape Effects"), FormatReach::AsSelected, [&](FormatItem &item) {
        EffectList effects = item.effects();
        change(effects);
        item.setEffects(effects);
    });
    // Reads the changed values back into the group once all items are done.
    m_content->onUpdateDataRequest();
}

void KxPresetsCombobox::itemChosen(int index)
{
    KxGalleryFormatCombobox::itemChosen(index);
    // Covers an index of -1 and presets without a function, which change nothing.
    if (index >= 0 && index < int(m_presets.size()) && m_presets[size_t(index)].apply)
        applyEffect(m_presets[size_t(index)].apply);
}

KxShadowCombobox::KxShadowCombobox(bool text, KxFormatGroupContent *content, QWidget *parent)
    : KxPresetsCombobox(text, content, ShadowEffects, parent)
{
}

KxReflectionCombobox::KxReflectionCombobox(bool text, KxFormatGroupContent *content, QWidget *parent)
    : KxPresetsCombobox(text, content, ReflectionEffects, parent)
{
}

KxGlowCombobox::KxGlowCombobox(bool text, KxFormatGroupContent *content, QWidget *parent)
    : KxPresetsCombobox(text, content, GlowEffects, parent)
{
}

KxSoftEdgesCombobox::KxSoftEdgesCombobox(bool text, KxFormatGroupContent *content, QWidget *parent)
    : KxPresetsCombobox(text, content, SoftEdgeEffects, parent)
{
}

// Rebuilds the whole gallery. Both maps are keyed by position in the model, so they have to be
// emptied together with it.
bool KxPrstFillModel::prepareItems()
{
    clear();
    m_fills.clear();
    m_textures.clear();
    setColumns(10);
    addPlain(Fill::No, tr("No Fill"));
    _addThemeColors();
    _addGradient();
    _addPattern();
    _addPicTexture();
    addPlain(Fill(FillBackground), tr("Background Fill"));
    return true;
}

void KxPrstFillModel::addPlain(const Fill &fill, const QString &name)
{
    // count() before the insertion is the index the new element will get; after addElement() the
    // key would be one too high.
    m_fills.insert(count(), fill);
    addElement(new KxNoColorItem(name, this));
}

void KxPrstFillModel::addFill(const Fill &fill, const QString &name, bool newLine)
{
    KShapeSample sample;
    sample.fill = fill;
    sample.line = Outline();
    KGalleryModelAbstractItem *item = createSampleItem(this, sample, name, false);
    item->setToNewLine(newLine);
    m_fills.insert(count(), fill);
    addElement(item);
}

void KxPrstFillModel::_addThemeColors()
{
    addElement(new KGalleryModelTitleItem(tr("Theme Colors"), this));
    int n = 0;
    // Items 0, 10, 20 and so on begin a row, in step with the ten columns.
    KxColorModel::forEachThemeColor(
        [&](const KThemeColorItem &color, const QString &name) { addFill(Fill(color), name, n++ % 10 == 0); });
}

void KxPrstFillModel::_addGradient()
{
    addElement(new KGalleryModelTitleItem(tr("Gradients"), this));
    // Makes two rows of six, one for each angle, running from a lighter tint to the full accent
    // colour. Accent1 + accent needs the accent values to be consecutive.
    for (double angle : { 90.0, 45.0 }) {
        for (int accent = 0; accent < 6; ++accent) {
            const Color color(Color::SchemeColor(Color::Accent1 + accent));
            Color light = color;
            KGradientStopProxy::putBrightness(light, 0.7);
            Fill fill(FillGradient);
            fill.setStops({ { light, 0 }, { color, 1 } });
            fill.setLinearAngle(PositiveFixedAngle::fromDegree(angle));
            addFill(fill, tr("Gradient, Accent %1").arg(accent + 1), accent == 0);
        }
    }
}

void KxPrstFillModel::_addPattern()
{
    addElement(new KGalleryModelTitleItem(tr("Patterns"), this));
    bool first = true;
    for (int hatch : { zpt::HatchPct10, zpt::HatchPct25, zpt::HatchPct50, zpt::HatchLtUpDiag, zpt::HatchWdUpDiag,
             zpt::HatchLtVert, zpt::HatchLtHorz, zpt::HatchSmGrid, zpt::HatchSmCheck, zpt::HatchTrellis }) {
        Fill fill(FillPattern);
        fill.setPattern(PresetPattern(hatch));
        fill.setColor(Color(Color::Accent1));
        fill.setBackgroundColor(Color(Color::Background1));
        // std::exchange() returns the old value, so only the first pattern starts a new line.
        addFill(fill, tr("Pattern"), std::exchange(first, false));
    }
}

void KxPrstFillModel::_addPicTexture()
{
    addElement(new KGalleryModelTitleItem(tr("Textures"), this));
    // Textures have a map of their own and count from 1, which leaves 0 free to mean "not a
    // texture".
    for (int texture = 1; texture <= TextureCount; ++texture) {
        m_textures.insert(count(), texture);
        KGalleryModelAbstractItem *item = createTextureItem(this, texture);
        item->setToNewLine(texture == 1);
        addElement(item);
    }
}

KxPrstFillCombobox::KxPrstFillCombobox(KxFormatGroupContent *content, QWidget *parent)
    : KxGalleryFormatCombobox(content, parent)
    , m_fills(new KxPrstFillModel(nullptr, this))
{
    setModel(m_fills);
    setMaxViewNum(16);
    setPopupWidth(px(304));
}

// The cast is unchecked, so this box belongs only in a fill group. The result is null once the
// content is gone, and callers test for that.
KxFormatGroupContent_Fill *KxPrstFillCombobox::group() const
{
    return static_cast<KxFormatGroupContent_Fill *>(m_content.data());
}

void KxPrstFillCombobox::paintFace(QPainter *painter, const QRect &rect)
{
    KShapeSample sample;
    sample.fill = group() ? group()->shownFill() : Fill();
    // Without a fill to show, the face stays empty and gets no border either.
    if (sample.fill.isNull())
        return;
    sample.paint(painter, rect);
    KDrawHelper::drawBorder(painter, rect, KAppSkin::instance()->colors().line);
}

void KxPrstFillCombobox::showPopup()
{
    if (!group())
        return;
    m_fills->fetchItems();
    const Fill now = group()->shownFill();
    // Stays 0 for anything but a picture fill, so no texture entry can match then.
    const int texture = now.type() == FillPicture ? textureOf(now.blip().blipAtom()) : 0;
    int current = -1;
    for (int i = 0; i < m_fills->count(); ++i) {
        const Fill fill = m_fills->fillAt(i);
        // Hides the fills this group does not offer. Titles and textures have no fill of their own
        // here and are passed over.
        if (!fill.isNull())
            m_fills->element(i)->setVisible(group()->offers(fill.type()));
        // Textures match by number, other entries by equality. Two fills of type FillNone match
        // even if they differ otherwise. The first match wins, and without one current stays -1.
        if (current < 0 && (fill.isNull() ? texture > 0 && m_fills->textureAt(i) == texture : fill == now || (fill.type() == FillNone && now.type() == FillNone)))
            current = i;
    }
    m_fills->setCurrentIndex(current);
    KxGalleryFormatCombobox::showPopup();
}

void KxPrstFillCombobox::itemChosen(int index)
{
    KxGalleryFormatCombobox::itemChosen(index);
    const Fill fill = m_fills->fillAt(index);
    if (!group())
        return;
    // A texture goes its own way, and a title, having neither texture nor fill, does nothing. "No
    // Fill" is derived from each item's present fill through hiddenFill(); other entries replace
    // the fill outright.
    if (const int texture = m_fills->textureAt(index))
        group()->cbTextureIndexClicked(texture);
    else if (!fill.isNull())
        group()->changeFill([&](Fill &changed) { changed = fill.type() == FillNone ? hiddenFill(changed) : fill; }, FormatReach::AsSelected);
}

KxTextTransformCombobox::KxTextTransformCombobox(KxFormatGroupContent *content, QWidget *parent)
    : KxGalleryFormatCombobox(content, parent)
{
    auto *model = new KGalleryAbstractModel(nullptr, this);
    addWarpItems(model);
    setModel(model, {}, true);
    setMaxViewNum(16);
    setPopupWidth(px(272));
}

// Works on the same reach, Members, that updateTransCombox() reads, so the box shows what it has
// set.
void KxTextTransformCombobox::applyTextTransform(int index)
{
    if (!m_content)
        return;
    m_content->change(KxFormattingTp::tr("Text Transform"), FormatReach::Members, [&](FormatItem &item) { setWarp(item, warpAt(index)); });
}

void KxTextTransformCombobox::updateTransCombox()
{
    const FormatTargetPtr items = m_content ? m_content->target() : nullptr;
    setEnabled(m_content && m_content->hasTarget());
    const AbstractTextFrameProperty *frame
        = firstOf(items.get(), FormatReach::Members, [](FormatItem &item) { return item.textBox(false); });
    // Index 0 stands for text without a warp and also for a target without a text frame.
    setCurrentIndex(frame && frame->testTxWarpGeometry() ? indexOfWarp(frame->textShapeType()) : 0, false);
}

void KxTextTransformCombobox::itemChosen(int index)
{
    KxGalleryFormatCombobox::itemChosen(index);
    applyTextTransform(index);
}

// The target may have changed while the box was hidden, so its state is read again each time it
// appears.
void KxTextTransformCombobox::showEvent(QShowEvent *event)
{
    KxGalleryFormatCombobox::showEvent(event);
    updateTransCombox();
}
