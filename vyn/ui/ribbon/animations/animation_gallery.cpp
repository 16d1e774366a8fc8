// The effects of the selected shapes in the ribbon, and below a button what can be set of them.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme_agent.h"
#include "core/paint/painter_ext.h"
#include "core/text/fonts.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/show/player/part_painter.h"
#include "vyn/ui/panes/animation/effect_signs.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include <QColorDialog>
#include <QCoreApplication>
#include <QInputDialog>
#include <QPainter>
#include <QTimer>

#include <functional>

namespace {

/// Motion paths that people draw.
constexpr std::pair<PathDrawing::Tool, const char *> drawnPaths[] = { { PathDrawing::Line, "Line" }, { PathDrawing::Curve, "Curve" },
    { PathDrawing::Freeform, "Freeform" }, { PathDrawing::Scribble, "Scribble" }, { PathDrawing::Outline, "From a Shape" } };

class EffectItem : public KGalleryModelAbstractItem {
public:
    /// preset: null for none, and for paths that are drawn.
    EffectItem(KGalleryAbstractModel *model, const AnimationPreset *preset, PathDrawing::Tool tool = PathDrawing::None)
        : KGalleryModelAbstractItem(model)
        , preset(preset)
        , tool(tool)
    {
        const char *const name = tool == PathDrawing::None ? "None" : drawnPaths[tool - 1].second;
        setText(preset ? preset->name : QCoreApplication::translate("AnimationPreset", name));
        setDetail(text());
        setHSpace(px(2));
        setVSpace(px(2));
    }
    QSize sizeHint(ViewType) const override { return { px(76), px(54) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QSize size(px(48), px(30));
        const double ratio = painter->device()->devicePixelRatioF();
        if (m_picture.isNull()) {
            m_picture = preset && !preset->isRandom ? effectPicture(*preset, size * ratio, colorOfEffectKind(preset->kind)) : QImage(size * ratio, QImage::Format_ARGB32);
            if (tool != PathDrawing::None)
                drawWay(&m_picture);
            else if (!preset || preset->isRandom)
                drawSign(&m_picture);
            m_picture.setDevicePixelRatio(ratio);
        }
        const KSkinColors &colors = KAppSkin::instance()->colors();
        QRect place(rect.topLeft() + QPoint(0, px(3)), size);
        place.moveLeft(rect.center().x() - size.width() / 2);
        const QRect name(rect.left(), place.bottom(), rect.width(), rect.bottom() - place.bottom());
        painter->save();
        painter->setOpacity(model()->isEnable() && isEnabled() ? 1 : 0.4);
        painter->drawImage(place.topLeft(), m_picture);
        QFont font = QApplication::font();
        font.setPixelSize(px(11));
        painter->setFont(font);
        painter->setPen(colors.text);
        painter->drawText(name, Qt::AlignCenter, painter->fontMetrics().elidedText(text(), Qt::ElideRight, name.width()));
        painter->restore();
    }

    const AnimationPreset *const preset;
    const PathDrawing::Tool tool;

private:
    /// As that tool draws.
    void drawWay(QImage *picture) const
    {
        static const QVector<QPointF> points[] = { { { 0.15, 0.8 }, { 0.85, 0.2 } }, { { 0.1, 0.8 }, { 0.35, 0.2 }, { 0.65, 0.8 }, { 0.9, 0.2 } },
            { { 0.1, 0.8 }, { 0.3, 0.25 }, { 0.55, 0.7 }, { 0.9, 0.2 } },
            { { 0.1, 0.7 }, { 0.2, 0.3 }, { 0.3, 0.6 }, { 0.4, 0.2 }, { 0.55, 0.8 }, { 0.65, 0.35 }, { 0.75, 0.6 }, { 0.9, 0.25 } },
            { { 0.25, 0.25 }, { 0.75, 0.25 }, { 0.75, 0.75 }, { 0.25, 0.75 }, { 0.25, 0.25 } } };
        picture->fill(0);
        QPainter painter(picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(colorOfEffectKind(AnimationEffect::MotionPath), picture->height() / 12.0));
        const QTransform size = QTransform::fromScale(picture->width(), picture->height());
        const QPolygonF own = size.map(QPolygonF(points[tool - 1]));
        QPainterPath way(own.first());
        if (tool == PathDrawing::Curve || tool == PathDrawing::Scribble) {
            const QVector<QPointF> curve = zpt::convert2Beziers(own);
            for (int i = 1; i + 2 < curve.size(); i += 3)
                way.cubicTo(curve[i], curve[i + 1], curve[i + 2]);
        } else {
            for (const QPointF &point : own)
                way.lineTo(point);
        }
        painter.drawPath(way);
    }
    /// A star of its own colour for nothing, a question for whatever comes.
    void drawSign(QImage *picture) const
    {
        picture->fill(0);
        QPainter painter(picture);
        painter.setPen(KAppSkin::instance()->colors().secondary);
        QFont font = QApplication::font();
        font.setPixelSize(picture->height() * 3 / 4);
        painter.setFont(font);
        painter.drawText(picture->rect(), Qt::AlignCenter, preset ? QStringLiteral("?") : QStringLiteral("\u2606"));
    }
    QImage m_picture;
};

/// The effects that people chose last, the newest first.
class RecentEffects {
public:
    explicit RecentEffects(KxMainWindow *window)
        : m_window(window)
    {
        for (int i = 0; i < Most; ++i) {
            const int number = m_window->lastState(key(i));
            const AnimationPreset *preset = number ? findPreset(number / KindUnit, number % KindUnit) : nullptr;
            if (preset && !presets.contains(preset))
                presets.append(preset);
        }
    }
    void add(const AnimationPreset *preset)
    {
        presets.removeAll(preset);
        presets.prepend(preset);
        for (int i = 0; i < qMin(int(Most), presets.size()); ++i)
            m_window->setLastState(key(i), presets[i]->kind * KindUnit + presets[i]->number);
    }
    QVector<const AnimationPreset *> presets;

private:
    enum { Most = 6, KindUnit = 1000 };
    static QString key(int place) { return QStringLiteral("RecentEffect%1").arg(place); }
    KxMainWindow *const m_window;
};

class EffectModel : public KGalleryAbstractModel {
public:
    explicit EffectModel(KGalleryCommand *command)
        : KGalleryAbstractModel(KxApplication::coreApplication(), command)
        , m_command(command)
    {
        addElement(new EffectItem(this, nullptr));
        int kind = 0;
        QString group;
        for (const AnimationPreset &preset : animationPresets()) {
            if (preset.group.isEmpty())
                continue;
            if (preset.kind != kind || preset.group != group) {
                kind = preset.kind;
                group = preset.group;
                addHeader(nameOfKind(kind) + QStringLiteral(" \u2013 ") + group);
            }
            addElement(new EffectItem(this, &preset));
        }
        addHeader(QCoreApplication::translate("AnimationPreset", "Custom Path"));
        for (const auto &path : drawnPaths)
            addElement(new EffectItem(this, nullptr, path.first));
        setDirty(false);
        m_wait.setSingleShot(true);
        constexpr int Patience = 350;
        m_wait.setInterval(Patience);
        QObject::connect(&m_wait, &QTimer::timeout, this, [this] {
            const auto *item = dynamic_cast<EffectItem *>(element(hoveredIndex()));
            if (item && item->preset)
                playPreset(*item->preset);
        });
    }
    void leaveOutNone()
    {
        const auto *first = dynamic_cast<EffectItem *>(element(0));
        if (first && !first->preset)
            removeElement(0);
    }
    void showRecent(const RecentEffects &recent)
    {
        while (m_recent > 0) {
            removeElement(0);
            --m_recent;
        }
        if (recent.presets.isEmpty())
            return;
        addHeader(QCoreApplication::translate("AnimationPreset", "Recently Used"));
        KGalleryModelAbstractItem *header = element(count() - 1);
        removeElement(count() - 1, false);
        insertElement(m_recent++, header);
        for (const AnimationPreset *preset : recent.presets)
            insertElement(m_recent++, new EffectItem(this, preset));
    }
    static QString nameOfKind(int kind)
    {
        static constexpr const char *names[] = { "Entrance", "Exit", "Emphasis", "Motion Paths" };
        return QCoreApplication::translate("AnimationPreset", names[qBound(1, kind, 4) - 1]);
    }
    bool isEnable() const override { return m_enabled; }
    void setEnabled(bool enabled)
    {
        if (std::exchange(m_enabled, enabled) != enabled)
            changed();
    }
    /// classes: EffectClass bits.
    void offer(unsigned classes)
    {
        for (int i = 0; i < count(); ++i) {
            auto *item = dynamic_cast<EffectItem *>(element(i));
            if (item && item->preset)
                item->setEnabled(CanApplyEffect(item->preset->number, classes));
        }
    }
    /// The effect under the mouse shows itself on the slide.
    void hoverIndex(int index) override
    {
        KGalleryAbstractModel::hoverIndex(index);
        if (index >= 0 && m_enabled)
            m_wait.start();
        else
            m_wait.stop();
    }
    void mark(const AnimationPreset *preset, bool isMixed)
    {
        int found = -1;
        for (int i = 0; i < count(); ++i) {
            const auto *item = dynamic_cast<EffectItem *>(element(i));
            if (!isMixed && item && item->preset == preset && item->tool == PathDrawing::None)
                found = i;
        }
        if (found != currentIndex())
            setCurrentIndex(found);
    }

private:
    KGalleryCommand *m_command;
    int m_recent = 0; ///< items at the begin that tell what was used last
    QTimer m_wait;
    bool m_enabled = false;
};

/// The effect that all of them have; null when they have none or differ.
const AnimationPreset *commonPreset(bool *isMixed = nullptr)
{
    const auto ids = animations::selected();
    const AnimationPreset *preset
        = animations::common<const AnimationPreset *>(nullptr, [](const AnimationEffect &effect) { return presetOf(effect); });
    if (isMixed)
        *isMixed = !ids.empty() && !preset;
    return preset;
}

bool hasTarget()
{
    return animations::canChange() && (!animations::targets().shapes.empty() || !animations::selected().empty());
}

class KxVynAnimaCommand : public KGalleryCommand {
public:
    KxVynAnimaCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new EffectModel(this))
    {
        setDataSource(m_model);
    }
    void beforePopup() override
    {
        // What the pane adds is something: it has a button for removing.
        if (property("keepsOthers").toBool()) {
            m_model->leaveOutNone();
            m_model->showRecent(RecentEffects(mainWindow()));
        }
        KGalleryCommand::beforePopup();
    }
    /// While it is seen in the ribbon, so are the ways that shapes go.
    QWidget *createInlineWidget(QWidget *parent) override
    {
        QWidget *gallery = KGalleryCommand::createInlineWidget(parent);
        gallery->installEventFilter(this);
        return gallery;
    }
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::Show || event->type() == QEvent::Hide) {
            EffectMarks::get().arePathsShown = event->type() == QEvent::Show;
            EffectMarks::get().repaint();
        }
        return KGalleryCommand::eventFilter(receiver, event);
    }
    void update() override
    {
        const unsigned classes = hasTarget() ? animations::suitableEffects() : 0;
        const bool can = classes;
        m_model->setEnabled(can);
        if (can)
            m_model->offer(classes);
        setEnabled(can);
        bool isMixed = false;
        const AnimationPreset *preset = commonPreset(&isMixed);
        m_model->mark(preset, isMixed);
        // Undoing and selecting something else change what the slide shows of them.
        const auto slide = animations::slide();
        const auto timing = slide ? timingOf(slide.get()) : nullptr;
        const std::vector<int> ids = animations::selected();
        if (std::exchange(m_timing, timing) != timing || std::exchange(m_selected, ids) != ids)
            EffectMarks::get().repaint();
        m_selected = ids;
    }

protected:
    void onIndexClicked(int index) override
    {
        const auto *item = dynamic_cast<EffectItem *>(m_model->element(index));
        if (!item)
            return;
        if (item->preset)
            RecentEffects(mainWindow()).add(item->preset);
        // The list of effects adds one more, the ribbon gives a shape another one.
        const auto others = property("keepsOthers").toBool() ? animations::Others::Stay : animations::Others::Go;
        if (item->tool != PathDrawing::None)
            animations::drawPath(item->tool, others, playChangedAnimations);
        else if (SUCCEEDED(animations::apply(item->preset, others)) && item->preset)
            playChangedAnimations();
    }

private:
    EffectModel *m_model;
    std::shared_ptr<const SlideTiming> m_timing; ///< that the marks were painted from
    std::vector<int> m_selected;
};

// ---- Effect options ----

/// One thing to choose below the button.
class OptionItem : public KGalleryModelAbstractItem {
public:
    using Set = std::function<void(AnimationEffect *)>;
    OptionItem(KGalleryAbstractModel *model, const QString &name, bool isChosen, Set set, const QImage &picture = {}, const QColor &color = {})
        : KGalleryModelAbstractItem(model)
        , set(std::move(set))
        , m_picture(picture)
        , m_color(color)
    {
        setText(name);
        setDetail(name);
        setChecked(isChosen);
    }
    QSize sizeHint(ViewType) const override { return { px(200), px(28) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        const QRect sign(rect.left() + px(6), rect.top() + px(4), px(32), rect.height() - px(8));
        painter->save();
        if (!m_picture.isNull())
            painter->drawImage(sign, m_picture);
        else if (m_color.isValid())
            painter->fillRect(sign.adjusted(px(6), px(1), -px(6), -px(1)), m_color);
        if (isChecked()) {
            painter->setPen(colors.accent);
            painter->drawRect(sign.adjusted(-1, -1, 0, 0));
        }
        painter->setPen(colors.text);
        painter->drawText(rect.adjusted(px(46), 0, -px(4), 0), Qt::AlignVCenter | Qt::AlignLeft, text());
        painter->restore();
    }
    const Set set;

private:
    const QImage m_picture;
    const QColor m_color;
};

class KxVynAnimationPropertyCommand : public KGalleryCommand {
public:
    KxVynAnimationPropertyCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new OptionModel(this))
    {
        m_model->setColumns(1);
        setDataSource(m_model);
    }
    void update() override
    {
        const AnimationPreset *preset = animations::canChange() ? commonPreset() : nullptr;
        setEnabled(preset && (!preset->variants.empty() || preset->option != AnimationPreset::NoOption));
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        fill(commonPreset());
        return KGalleryCommand::createExtendedWidget(parent);
    }

protected:
    void onIndexClicked(int index) override
    {
        const auto *item = dynamic_cast<OptionItem *>(m_model->element(index));
        if (!item)
            return;
        const auto ids = animations::selected();
        if (FAILED(animations::changeSelected([&](SlideTiming &, AnimationEffect &effect) { item->set(&effect); })))
            return;
        animations::choose(ids);
        playChangedAnimations();
    }

private:
    struct OptionModel : KGalleryAbstractModel {
        explicit OptionModel(QObject *parent)
            : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
        {
        }
        bool isEnable() const override { return true; }
    };

    template <class Set> void add(const QString &name, bool isChosen, Set &&set, const QImage &picture = {}, const QColor &color = {})
    {
        m_model->addElement(new OptionItem(m_model, name, isChosen, std::forward<Set>(set), picture, color));
    }

    void fill(const AnimationPreset *preset)
    {
        m_model->clear();
        if (!preset)
            return;
        const int now = animations::common(0, [](const AnimationEffect &effect) { return variantOf(effect); });
        for (const AnimationPreset::Variant &variant : preset->variants) {
            const int number = variant.number;
            add(variant.name, number == now, [number](AnimationEffect *effect) { setVariant(effect, number); },
                effectPicture(*preset, { px(32), px(20) }, colorOfEffectKind(preset->kind), number));
        }
        switch (preset->option) {
        case AnimationPreset::Color: addColors(); break;
        case AnimationPreset::Font: addFonts(); break;
        case AnimationPreset::FontStyle: addFontStyles(); break;
        case AnimationPreset::Size:
            addAmounts(preset->option, { { 25, "Tiny" }, { 50, "Smaller" }, { 150, "Larger" }, { 400, "Huge" } });
            addGrowth();
            break;
        case AnimationPreset::FontSize:
            addAmounts(preset->option, { { 25, "Tiny" }, { 50, "Smaller" }, { 150, "Larger" }, { 400, "Huge" } });
            break;
        case AnimationPreset::Angle:
            addAmounts(preset->option, { { 90, "Quarter Spin" }, { 180, "Half Spin" }, { 360, "Full Spin" }, { 720, "Two Spins" },
                { -360, "Full Spin, Counterclockwise" } });
            break;
        case AnimationPreset::Opacity:
            addAmounts(preset->option, { { 75, "25%" }, { 50, "50%" }, { 25, "75%" }, { 0, "100%" } });
            break;
        default: break;
        }
        m_model->setDirty(false);
    }

    void addAmounts(AnimationPreset::Option option, const std::vector<std::pair<double, const char *>> &choices)
    {
        const double now = animations::common(-1.0, [option](const AnimationEffect &effect) { return effectAmount(effect, option); });
        for (const auto &choice : choices) {
            const double amount = choice.first;
            add(QCoreApplication::translate("AnimationPreset", choice.second), qFuzzyCompare(amount + 1e4, now + 1e4),
                [option, amount](AnimationEffect *effect) { setEffectAmount(effect, option, amount); });
        }
    }

    void addGrowth()
    {
        m_model->addSpacing();
        const Growth now = animations::common(Growth::Both, [](const AnimationEffect &effect) { return effectGrowth(effect); });
        static constexpr std::pair<Growth, const char *> choices[]
            = { { Growth::Width, "Horizontal" }, { Growth::Height, "Vertical" }, { Growth::Both, "Both" } };
        for (const auto &choice : choices) {
            const Growth growth = choice.first;
            add(QCoreApplication::translate("AnimationPreset", choice.second), growth == now,
                [growth](AnimationEffect *effect) { setEffectGrowth(effect, growth); });
        }
    }

    void addColors()
    {
        const auto slide = animations::slide();
        static constexpr std::pair<const char *, const char *> scheme[] = { { "tx1", "Text 1" }, { "bg1", "Background 1" }, { "tx2", "Text 2" },
            { "bg2", "Background 2" }, { "accent1", "Accent 1" }, { "accent2", "Accent 2" }, { "accent3", "Accent 3" }, { "accent4", "Accent 4" },
            { "accent5", "Accent 5" }, { "accent6", "Accent 6" } };
        for (const auto &choice : scheme) {
            const drawing::Color color = schemeColor(choice.first);
            const QColor shown = slide && slide->getThemeAgent() ? color.toRgb(slide->getThemeAgent()->colorInterpreter()) : color.toRgb();
            add(QCoreApplication::translate("AnimationPreset", choice.second), false,
                [color](AnimationEffect *effect) { setEffectColor(effect, color); }, {}, shown);
        }
        static constexpr std::pair<unsigned, const char *> standard[]
            = { { 0xC00000, "Dark Red" }, { 0xFF0000, "Red" }, { 0xFFC000, "Orange" }, { 0xFFFF00, "Yellow" }, { 0x00B050, "Green" },
                  { 0x0070C0, "Blue" }, { 0x7030A0, "Purple" } };
        for (const auto &choice : standard) {
            const drawing::Color color = drawing::Color::fromRgb(choice.first);
            add(QCoreApplication::translate("AnimationPreset", choice.second), false,
                [color](AnimationEffect *effect) { setEffectColor(effect, color); }, {}, QColor::fromRgb(choice.first));
        }
    }

    void addFonts()
    {
        const QString now = animations::common(QString(), [](const AnimationEffect &effect) { return effectFont(effect); });
        for (const QString &family : TxFonts::families())
            add(family, family == now, [family](AnimationEffect *effect) { setEffectFont(effect, family); });
    }

    void addFontStyles()
    {
        static constexpr std::pair<bool EffectFontStyle::*, const char *> choices[] = { { &EffectFontStyle::isBold, "Bold" },
            { &EffectFontStyle::isItalic, "Italic" }, { &EffectFontStyle::isUnderlined, "Underline" } };
        for (const auto &choice : choices) {
            const auto member = choice.first;
            const bool isOn = animations::common(false, [member](const AnimationEffect &effect) { return effectFontStyle(effect).*member; });
            add(QCoreApplication::translate("AnimationPreset", choice.second), isOn, [member, isOn](AnimationEffect *effect) {
                EffectFontStyle style = effectFontStyle(*effect);
                style.*member = !isOn;
                setEffectFontStyle(effect, style);
            });
        }
    }

    OptionModel *m_model;
};

const KCommandRegistration<KxVynAnimaCommand, KxMainWindow> gallery(u"KxVynAnimaCommand");
const KCommandRegistration<KxVynAnimationPropertyCommand, KxMainWindow> options(u"KxVynAnimationPropertyCommand");
const bool previewsTexts = (animations::playSelected = playChangedAnimations, true);

}
