#include "core/app/taskpane/format_boxes.h"

#include "core/app/gallery/colors.h"
#include "core/app/gallery/gradient_stops.h"
#include "core/app/gallery/shape_galleries.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/draw_help.h"
#include "core/app/taskpane/format_pane.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/paint/hatch.h"
#include "core/text/text_frame_property.h"

#include <QPainter>

using namespace drawing;

namespace {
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
    addEffectItems(model, m_presets);
    setModel(model, {}, true);
    setMaxViewNum(16);
    setPopupWidth(px(model->columns() * 62 + 24));
}

EffectList KxPresetsCombobox::getShapeEffect()
{
    const FormatTargetPtr items = m_content ? m_content->target() : nullptr;
    return firstOf(items.get(), FormatReach::AsSelected, [](FormatItem &item) { return item.effects(); });
}

void KxPresetsCombobox::paintFace(QPainter *painter, const QRect &rect)
{
    KShapeSample sample;
    sample.effects = getShapeEffect();
    painter->setClipRect(rect);
    sample.paint(
        painter, QRectF(rect).adjusted(rect.width() / 3.0, px(3), -rect.width() / 3.0, -px(4)), 0.5 * KQIVStyle::dpi());
}

void KxPresetsCombobox::showPopup()
{
    model()->setCurrentIndex(presetOf(m_presets, getShapeEffect()));
    KxGalleryFormatCombobox::showPopup();
}

void KxPresetsCombobox::applyEffect(const std::function<void(EffectList &)> &change)
{
    if (!m_content)
        return;
    m_content->change(KxFormattingTp::tr("Shape Effects"), FormatReach::AsSelected, [&](FormatItem &item) {
        EffectList effects = item.effects();
        change(effects);
        item.setEffects(effects);
    });
    m_content->onUpdateDataRequest();
}

void KxPresetsCombobox::itemChosen(int index)
{
    KxGalleryFormatCombobox::itemChosen(index);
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

KxPrstFillModel::KxPrstFillModel(IKApplication *application, QWidget *parent)
    : KGalleryAbstractModel(application, parent)
{
    setColumns(10);
}

bool KxPrstFillModel::prepareItems()
{
    clear();
    m_fills.clear();
    _addNoFill();
    _addThemeColors();
    _addGradient();
    _addPattern();
    return true;
}

Fill KxPrstFillModel::fillAt(int index) const
{
    if (m_backgroundPlace.first >= 0 && index == m_backgroundPlace.first)
        return Fill(FillBackground);
    return m_fills.value(index);
}

void KxPrstFillModel::setBackgroudFillVisible(bool visible)
{
    if (KGalleryModelAbstractItem *item = element(m_backgroundPlace.first))
        item->setVisible(visible);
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
    m_count = count();
}

void KxPrstFillModel::_addNoFill()
{
    m_fills.insert(count(), Fill::No);
    addElement(new KxNoColorItem(tr("No Fill"), this));
    m_count = count();
}

void KxPrstFillModel::_addThemeColors()
{
    addElement(new KGalleryModelTitleItem(tr("Theme Colors"), this));
    int n = 0;
    KxColorModel::forEachThemeColor(
        [&](const KThemeColorItem &color, const QString &name) { addFill(Fill(color), name, n++ % 10 == 0); });
}

void KxPrstFillModel::_addGradient()
{
    addElement(new KGalleryModelTitleItem(tr("Gradients"), this));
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
        addFill(fill, tr("Pattern"), std::exchange(first, false));
    }
}

KxPrstFillCombobox::KxPrstFillCombobox(KxFormatGroupContent *content, KGalleryAbstractModel *model, QWidget *parent)
    : KxGalleryFormatCombobox(content, parent)
{
    if (!model && content)
        model = content->createModel();
    setModel(model ? model : new KxPrstFillModel(nullptr, this));
    setMaxViewNum(16);
    setPopupWidth(px(304));
}

Fill KxPrstFillCombobox::getTextFill()
{
    const FormatTargetPtr items = m_content ? m_content->target() : nullptr;
    return firstOf(items.get(), FormatReach::Owners, [](FormatItem &item) { return item.fill(); });
}

void KxPrstFillCombobox::paintFace(QPainter *painter, const QRect &rect)
{
    KShapeSample sample;
    sample.fill = getTextFill();
    if (sample.fill.isNull())
        return;
    sample.paint(painter, rect);
    KDrawHelper::drawBorder(painter, rect, KAppSkin::instance()->colors().line);
}

void KxPrstFillCombobox::showPopup()
{
    model()->fetchItems();
    updateBackgroundFillVisible();
    const Fill now = getTextFill();
    int current = -1;
    if (const auto *fills = qobject_cast<KxPrstFillModel *>(model())) {
        for (int i = 0; i < fills->count() && current < 0; ++i) {
            const Fill fill = fills->fillAt(i);
            if (!fill.isNull() && fill == now)
                current = i;
        }
    }
    model()->setCurrentIndex(current);
    KxGalleryFormatCombobox::showPopup();
}

void KxPrstFillCombobox::itemChosen(int index)
{
    KxGalleryFormatCombobox::itemChosen(index);
    const auto *fills = qobject_cast<KxPrstFillModel *>(model());
    const Fill fill = fills ? fills->fillAt(index) : Fill();
    if (fill.isNull() || !m_content)
        return;
    applyFill(fill);
    m_content->onUpdateDataRequest();
}

void KxPrstFillCombobox::applyFill(const Fill &fill)
{
    m_content->change(KxFormattingTp::tr("Fill Effects"), FormatReach::AsSelected, [&](FormatItem &item) { item.setFill(fill); });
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

void KxTextTransformCombobox::applyTextTransform(int index)
{
    if (!m_content)
        return;
    m_content->change(KxFormattingTp::tr("Text Transform"), FormatReach::Members, [&](FormatItem &item) { setWarp(item, warpAt(index)); });
}

void KxTextTransformCombobox::updateTransCombox()
{
    const FormatTargetPtr items = m_content ? m_content->target() : nullptr;
    setEnabled(items != nullptr);
    const AbstractTextFrameProperty *frame
        = firstOf(items.get(), FormatReach::Members, [](FormatItem &item) { return item.textBox(false); });
    setCurrentIndex(frame && frame->testTxWarpGeometry() ? indexOfWarp(frame->textShapeType()) : 0, false);
}

void KxTextTransformCombobox::itemChosen(int index)
{
    KxGalleryFormatCombobox::itemChosen(index);
    applyTextTransform(index);
}

void KxTextTransformCombobox::showEvent(QShowEvent *event)
{
    KxGalleryFormatCombobox::showEvent(event);
    updateTransCombox();
}
