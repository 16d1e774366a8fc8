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
#include "core/runtime/log.h"
#include "core/text/text_frame_property.h"

#include <QPainter>

using namespace drawing;

namespace {

constexpr double Point = 12700;

int px(double size)
{
    return qRound(KQIVStyle::dpiScaled(size));
}

/// A cell that shows a look on a small shape.
class SampleItem : public KGalleryModelAbstractItem {
public:
    SampleItem(KGalleryAbstractModel *model, const KShapeSample &sample, const QString &name, bool enlarge)
        : KGalleryModelAbstractItem(model)
        , m_sample(sample)
        , m_enlarge(enlarge)
    {
        setDetail(name);
        setHSpace(px(4));
        setVSpace(px(4));
    }
    QSize sizeHint(ViewType) const override { return m_enlarge ? QSize(px(56), px(52)) : QSize(px(24), px(24)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        if (!m_enlarge)
            return m_sample.paint(painter, rect.adjusted(px(3), px(3), -px(3), -px(3)));
        // Painted once: soft edges and shadows cost more than the list may take while it scrolls.
        if (m_picture.size() != rect.size() || m_dark != KAppSkin::instance()->isDarkSkin()) {
            m_dark = KAppSkin::instance()->isDarkSkin();
            m_picture = QPixmap(rect.size());
            m_picture.fill(Qt::transparent);
            QPainter own(&m_picture);
            const QRectF shape = QRectF(QPointF(), rect.size()).adjusted(px(15), px(13), -px(15), -px(15));
            m_sample.paint(&own, shape, KQIVStyle::dpi() * 0.9);
        }
        painter->drawPixmap(rect, m_picture);
    }

private:
    KShapeSample m_sample;
    QPixmap m_picture;
    bool m_enlarge, m_dark = false;
};

using Presets = std::vector<KxPresetsCombobox::Preset>;

Presets shadowPresets()
{
    const auto tr = [](const char *text) { return KxPresetsCombobox::tr(text); };
    const auto clear = [](EffectList &effects) {
        effects.removeOuterShadow();
        effects.removeInnerShadow();
        effects.removePresetShadow();
    };
    const auto black = [](double opacity) {
        Color color(Color::PresetBlack);
        color.setOpacity(opacity);
        return color;
    };
    Presets presets { { tr("No Shadow"), nullptr }, { tr("No Shadow"), clear }, { tr("Outer"), nullptr } };
    // Where the shadow falls, and the corner that stays with the shape.
    const struct {
        const char *name;
        double angle, distance;
        RectangleAlignment alignment;
    } sides[] = {
        { QT_TR_NOOP("Offset: Bottom Right"), 45, 3, AlignTopLeft }, { QT_TR_NOOP("Offset: Bottom"), 90, 3, AlignTop },
        { QT_TR_NOOP("Offset: Bottom Left"), 135, 3, AlignTopRight }, { QT_TR_NOOP("Offset: Right"), 0, 3, AlignLeft },
        { QT_TR_NOOP("Offset: Center"), 0, 0, AlignCenter }, { QT_TR_NOOP("Offset: Left"), 180, 3, AlignRight },
        { QT_TR_NOOP("Offset: Top Right"), 315, 3, AlignBottomLeft }, { QT_TR_NOOP("Offset: Top"), 270, 3, AlignBottom },
        { QT_TR_NOOP("Offset: Top Left"), 225, 3, AlignBottomRight },
    };
    for (const auto &side : sides) {
        presets.push_back({ tr(side.name), [=](EffectList &effects) {
                               clear(effects);
                               OuterShadowEffect shadow;
                               shadow.color = black(0.4);
                               shadow.blurRadius = (side.distance ? 4 : 5) * Point;
                               shadow.distance = side.distance * Point;
                               shadow.direction.setDegree(side.angle);
                               shadow.alignment = side.alignment;
                               shadow.rotateWithShape = false;
                               if (!side.distance)
                                   shadow.horizontalScale = shadow.verticalScale = 1.02;
                               effects.setOuterShadow(shadow);
                           } });
    }
    presets.push_back({ tr("Inner"), nullptr });
    for (const auto &side : sides) {
        presets.push_back({ tr(side.name).replace(tr("Offset"), tr("Inside")), [=](EffectList &effects) {
                               clear(effects);
                               InnerShadowEffect shadow;
                               shadow.color = black(0.5);
                               shadow.blurRadius = (side.distance ? 5 : 9) * Point;
                               shadow.distance = side.distance ? 4 * Point : 0;
                               shadow.direction.setDegree(side.angle + 180);
                               effects.setInnerShadow(shadow);
                           } });
    }
    presets.push_back({ tr("Perspective"), nullptr });
    const struct {
        const char *name;
        double height, skew, angle, distance;
        RectangleAlignment alignment;
    } cast[] = {
        { QT_TR_NOOP("Perspective: Upper Left"), 0.23, 20, 225, 0, AlignBottomRight },
        { QT_TR_NOOP("Perspective: Upper Right"), 0.23, -20, 315, 0, AlignBottomLeft },
        { QT_TR_NOOP("Perspective: Below"), -0.09, 0, 90, 12, AlignBottom },
        { QT_TR_NOOP("Perspective: Lower Left"), -0.23, 13, 135, 1, AlignBottomRight },
        { QT_TR_NOOP("Perspective: Lower Right"), -0.23, -13, 45, 1, AlignBottomLeft },
    };
    for (const auto &side : cast) {
        presets.push_back({ tr(side.name), [=](EffectList &effects) {
                               clear(effects);
                               OuterShadowEffect shadow;
                               shadow.color = black(0.25);
                               shadow.blurRadius = 6 * Point;
                               shadow.distance = side.distance * Point;
                               shadow.direction.setDegree(side.angle);
                               shadow.verticalScale = side.height;
                               shadow.horizontalSkew.setDegree(side.skew);
                               shadow.alignment = side.alignment;
                               shadow.rotateWithShape = false;
                               effects.setOuterShadow(shadow);
                           } });
    }
    return presets;
}

Presets reflectionPresets()
{
    const auto tr = [](const char *text) { return KxPresetsCombobox::tr(text); };
    Presets presets { { tr("No Reflection"), nullptr }, { tr("No Reflection"), [](EffectList &effects) { effects.removeReflection(); } },
        { tr("Reflection Variations"), nullptr } };
    const char *sizes[] = { QT_TR_NOOP("Tight Reflection"), QT_TR_NOOP("Half Reflection"), QT_TR_NOOP("Full Reflection") };
    const double opacity[] = { 0.52, 0.5, 0.5 }, reach[] = { 0.35, 0.55, 0.9 };
    for (double distance : { 0.0, 4.0, 8.0 }) {
        for (int i = 0; i < 3; ++i) {
            const QString name = distance ? tr("%1: %2 point offset").arg(tr(sizes[i])).arg(distance) : tr("%1: Touching").arg(tr(sizes[i]));
            presets.push_back({ name, [=](EffectList &effects) {
                                   ReflectionEffect reflection;
                                   reflection.blurRadius = 0.5 * Point;
                                   reflection.startOpacity = opacity[i];
                                   reflection.endOpacity = 0.003;
                                   reflection.endPosition = reach[i];
                                   reflection.distance = distance * Point;
                                   reflection.direction.setDegree(90);
                                   reflection.verticalScale = -1;
                                   reflection.alignment = AlignBottomLeft;
                                   reflection.rotateWithShape = false;
                                   effects.setReflection(reflection);
                               } });
        }
    }
    return presets;
}

Presets glowPresets()
{
    const auto tr = [](const char *text) { return KxPresetsCombobox::tr(text); };
    Presets presets { { tr("No Glow"), nullptr }, { tr("No Glow"), [](EffectList &effects) { effects.removeGlow(); } }, { tr("Glow Variations"), nullptr } };
    for (int radius : { 5, 8, 11, 18 }) {
        for (int accent = 0; accent < 6; ++accent) {
            presets.push_back({ tr("%1 point; Accent color %2").arg(radius).arg(accent + 1), [=](EffectList &effects) {
                                   GlowEffect glow;
                                   glow.color = Color(Color::SchemeColor(Color::Accent1 + accent));
                                   glow.color.addTransform(Color::SatMod, 1.75);
                                   glow.color.setOpacity(0.4);
                                   glow.radius = radius * Point;
                                   effects.setGlow(glow);
                               } });
        }
    }
    return presets;
}

Presets softEdgePresets()
{
    const auto tr = [](const char *text) { return KxPresetsCombobox::tr(text); };
    Presets presets { { tr("No Soft Edges"), nullptr }, { tr("No Soft Edges"), [](EffectList &effects) { effects.removeSoftEdges(); } },
        { tr("Soft Edge Variations"), nullptr } };
    for (double radius : { 1.0, 2.5, 5.0, 10.0, 25.0, 50.0 }) {
        presets.push_back({ tr("%1 point").arg(radius), [=](EffectList &effects) {
                               SoftEdgesEffect soft;
                               soft.radius = radius * Point;
                               effects.setSoftEdges(soft);
                           } });
    }
    return presets;
}

}

namespace {
class Face : public KGalleryComboBoxLineWidget {
public:
    using KGalleryComboBoxLineWidget::KGalleryComboBoxLineWidget;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        if (isEnabled())
            static_cast<KxGalleryFormatCombobox *>(m_box)->paintFace(&painter, rect().adjusted(0, px(3), -px(2), -px(3)));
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

KxPresetsCombobox::KxPresetsCombobox(bool text, KxFormatGroupContent *content, const std::vector<Preset> &presets, QWidget *parent, int columns)
    : KxGalleryFormatCombobox(content, parent)
    , m_presets(presets)
    , m_text(text)
{
    auto *model = new KGalleryAbstractModel(nullptr, this);
    model->setColumns(columns);
    for (const Preset &preset : m_presets) {
        if (!preset.apply) {
            model->addElement(new KGalleryModelTitleItem(preset.name, model));
            continue;
        }
        KShapeSample sample;
        sample.effects = EffectList::defaultEffect();
        preset.apply(sample.effects);
        model->addElement(new SampleItem(model, sample, preset.name, true));
    }
    setModel(model, {}, true);
    model->setDirty(false);
    setMaxViewNum(16);
    setPopupWidth(px(columns * 62 + 24));
}

EffectList KxPresetsCombobox::getShapeEffect()
{
    return m_content ? m_content->items().first().shape() ? m_content->items().first().effects() : EffectList() : EffectList();
}

void KxPresetsCombobox::paintFace(QPainter *painter, const QRect &rect)
{
    KShapeSample sample;
    sample.effects = getShapeEffect();
    painter->setClipRect(rect);
    sample.paint(painter, QRectF(rect).adjusted(rect.width() / 3.0, px(3), -rect.width() / 3.0, -px(4)), 0.5 * KQIVStyle::dpi());
}

void KxPresetsCombobox::showPopup()
{
    // The preset that gives just what is there.
    int current = -1;
    const EffectList now = getShapeEffect();
    for (size_t i = 0; i < m_presets.size() && current < 0; ++i) {
        if (!m_presets[i].apply)
            continue;
        EffectList changed = now;
        m_presets[i].apply(changed);
        if (changed == now || (changed.isEmpty() && now.isEmpty()))
            current = int(i);
    }
    model()->setCurrentIndex(current);
    KxGalleryFormatCombobox::showPopup();
}

void KxPresetsCombobox::applyEffect(const std::function<void(EffectList &)> &change)
{
    if (!m_content)
        return;
    m_content->items().change(KxFormattingTp::tr("Shape Effects"), [&](const KFormatItem &item) {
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
    : KxPresetsCombobox(text, content, shadowPresets(), parent)
{
}

KxReflectionCombobox::KxReflectionCombobox(bool text, KxFormatGroupContent *content, QWidget *parent)
    : KxPresetsCombobox(text, content, reflectionPresets(), parent)
{
}

KxGlowCombobox::KxGlowCombobox(bool text, KxFormatGroupContent *content, QWidget *parent)
    : KxPresetsCombobox(text, content, glowPresets(), parent, 6)
{
}

KxSoftEdgesCombobox::KxSoftEdgesCombobox(bool text, KxFormatGroupContent *content, QWidget *parent)
    : KxPresetsCombobox(text, content, softEdgePresets(), parent)
{
}

KxPrstFillModel::KxPrstFillModel(IKApplication *application, IZAV_DrawUtils *, IZavTextureMgr *, QWidget *parent)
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
    _addOnlineGradient();
    _addPattern();
    _addPicTexture();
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
    auto *item = new SampleItem(this, sample, name, false);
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
    KxColorModel::forEachThemeColor([&](const KThemeColorItem &color, const QString &name) { addFill(Fill(color), name, n++ % 10 == 0); });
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
    for (int hatch : { zpt::HatchPct10, zpt::HatchPct25, zpt::HatchPct50, zpt::HatchLtUpDiag, zpt::HatchWdUpDiag, zpt::HatchLtVert, zpt::HatchLtHorz, zpt::HatchSmGrid,
             zpt::HatchSmCheck, zpt::HatchTrellis }) {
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
    setModel(model ? model : new KxPrstFillModel(nullptr, nullptr, nullptr, this));
    setMaxViewNum(16);
    setPopupWidth(px(304));
}

Fill KxPrstFillCombobox::getTextFill()
{
    const KFormatItem first = m_content ? m_content->items().first() : KFormatItem();
    return first.shape() ? first.fill() : Fill();
}

void KxPrstFillCombobox::paintFace(QPainter *painter, const QRect &rect)
{
    const KFormatItem first = m_content ? m_content->items().first() : KFormatItem();
    if (!first.shape())
        return;
    KShapeSample sample;
    sample.fill = first.fill();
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
    m_content->items().change(KxFormattingTp::tr("Fill Effects"), [&](const KFormatItem &item) { item.setFill(fill); });
    m_content->onUpdateDataRequest();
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
    m_content->items().change(KxFormattingTp::tr("Text Transform"), [&](const KFormatItem &item) { setWarp(item, warpAt(index)); });
}

void KxTextTransformCombobox::updateTransCombox()
{
    const KFormatItem first = m_content ? m_content->items().first() : KFormatItem();
    setEnabled(first.shape());
    const AbstractTextFrameProperty *frame = first.shape() ? first.shape()->textFrameProperty() : nullptr;
    setCurrentIndex(frame && frame->testTxWarpGeometry() ? indexOfWarp(frame->textShapeType()) : 0, false);
}

void KxTextTransformCombobox::_SetTextTransform(oldapi::ZavTextFrame2 *, int)
{
    Z_NOT_WRITTEN();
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
