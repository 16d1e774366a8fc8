#include "vyn/ui/galleries/design/theme_parts.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/design/default_themes.h"
#include "vyn/model/slides/master.h"
#include "vyn/ui/galleries/design/designs.h"

#include <QPainter>

using zbase::tv_stdptr;

namespace {

const KCommandRegistration<KxVynThemeColorsCommand, KxMainWindow> colors(u"KxVynThemeColorsCommand");
const KCommandRegistration<KxVynThemeEffectsCommand, KxMainWindow> effects(u"KxVynThemeEffectsCommand");
const KCommandRegistration<KxVynThemeFontsCommand, KxMainWindow> fonts(u"KxVynThemeFontsCommand");

/// One line: what it looks like, and its name.
class PartItem : public KGalleryModelAbstractItem {
public:
    PartItem(KGalleryAbstractModel *model, const KOfferedDesign &design, int part)
        : KGalleryModelAbstractItem(model)
        , m_design(design)
        , m_part(part)
    {
        const QString name = QCoreApplication::translate("KxVynDesignCommand", design.name);
        const QString headings = QString::fromLatin1(design.headings), body = QString::fromLatin1(design.body);
        setText(part == KOfferedDesign::Colors ? name : headings == body ? body : headings + QStringLiteral(", ") + body);
        setDetail(text());
    }
    QSize sizeHint(ViewType) const override { return { px(230), px(m_part == KOfferedDesign::Colors ? 26 : 36) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const int left = rect.left() + px(8);
        painter->save();
        if (m_part == KOfferedDesign::Colors) {
            const QRect strip(left, rect.center().y() - px(7), px(12 * 8), px(14));
            for (int i = 0; i < 8; ++i)
                painter->fillRect(strip.left() + i * px(12), strip.top(), px(12), strip.height(), m_design.color(i + 2));
            KDrawHelper::drawBorder(painter, strip, KAppSkin::instance()->colors().line);
        } else {
            painter->setPen(KAppSkin::instance()->colors().text);
            const auto sample = [&](const char *family, double size, int at) {
                QFont font(QString::fromLatin1(family));
                font.setPixelSize(px(size));
                painter->setFont(font);
                painter->drawText(QRect(left + px(at), rect.top(), px(40), rect.height()), Qt::AlignLeft | Qt::AlignVCenter, QStringLiteral("Aa"));
            };
            sample(m_design.headings, 22, 0);
            sample(m_design.body, 15, 36);
        }
        painter->restore();
        const int names = left + px(m_part == KOfferedDesign::Colors ? 106 : 64);
        KDrawHelpFunc::drawColorText(painter, QRect(names, rect.top(), rect.right() - names, rect.height()),
            Qt::AlignLeft | Qt::AlignVCenter, text(), KAppSkin::instance()->colors().text);
    }

private:
    const KOfferedDesign &m_design;
    const int m_part;
};

/// The three strengths of a set of effects, and its name.
class EffectsItem : public KGalleryModelAbstractItem {
public:
    EffectsItem(KGalleryAbstractModel *model, const ThemeEffects &effects)
        : KGalleryModelAbstractItem(model)
    {
        setText(QCoreApplication::translate("ThemeEffects", effects.name));
        setDetail(text());
        const std::unique_ptr<drawing::ThemeFormatScheme> scheme(effects.makeScheme(drawing::Color::Accent1));
        for (int i = 0; i < 3; ++i) {
            m_samples[i].fill = scheme->fillAt(i + 1);
            m_samples[i].line = scheme->lineAt(i + 1);
            m_samples[i].effects = scheme->effectAt(i + 1);
        }
        // Flat shapes show their lines.
        m_samples[0].fill = drawing::Fill::No;
    }
    QSize sizeHint(ViewType) const override { return { px(230), px(40) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        for (int i = 0; i < 3; ++i)
            m_samples[i].paint(painter, QRectF(rect.left() + px(10 + 34 * i), rect.center().y() - px(10), px(24), px(20)), KQIVStyle::dpi());
        const int names = rect.left() + px(122);
        KDrawHelpFunc::drawColorText(painter, QRect(names, rect.top(), rect.right() - names, rect.height()),
            Qt::AlignLeft | Qt::AlignVCenter, text(), KAppSkin::instance()->colors().text);
    }

private:
    KShapeSample m_samples[3];
};

/// With a reference.
tv_stdptr<ITheme> themeOf(ISlideBase *page)
{
    tv_stdptr<ITheme> theme;
    if (auto *master = dynamic_cast<IMasterBase *>(page))
        master->getTheme(theme.put());
    return theme;
}

}

KxVynThemePartCommand::KxVynThemePartCommand(QObject *host, QObject *parent, int part, const QString &step)
    : KPreviewGalleryCommand(host, parent)
    , m_part(part)
    , m_step(step)
{
    auto *model = new KGalleryAbstractModel(KxApplication::coreApplication(), this);
    model->setColumns(1);
    for (int i = 0; part && i < KOfferedDesign::all().size(); ++i)
        model->addElement(new PartItem(model, KOfferedDesign::all()[i], part));
    model->setDirty(false);
    setPreviewedSource(model);
}

void KxVynThemePartCommand::update()
{
    setEnabled(selection::presentation() && !isActiveDocumentReadOnly());
}

QWidget *KxVynThemePartCommand::createExtendedWidget(QWidget *parent)
{
    const std::vector<ISlideBase *> masters = selectedMasters();
    const tv_stdptr<ITheme> theme = masters.empty() ? tv_stdptr<ITheme>() : themeOf(masters.front());
    int marked = -1;
    for (int i = 0; theme && i < dataSource()->count(); ++i) {
        if (isIn(theme.get(), i))
            marked = i;
    }
    dataSource()->setCurrentIndex(marked);
    return KxGalleryCommand::createExtendedWidget(parent);
}

void KxVynThemePartCommand::applyTo(ITheme *theme, int index) const
{
    KOfferedDesign::all()[index].applyTo(theme, m_part);
}

bool KxVynThemePartCommand::isIn(ITheme *theme, int index) const
{
    return KOfferedDesign::all()[index].isIn(theme, m_part);
}

void KxVynThemePartCommand::apply(int index)
{
    for (ISlideBase *target : selectedMasters()) {
        tv_stdptr<ITheme> changed;
        const tv_stdptr<ITheme> now = themeOf(target);
        if (!now || FAILED(now->Clone(changed.put())))
            continue;
        applyTo(changed.get(), index);
        static_cast<IMasterBase *>(target)->setTheme(changed.get());
        announceThemeChange(target);
    }
}

KxVynThemeEffectsCommand::KxVynThemeEffectsCommand(QObject *host, QObject *parent)
    : KxVynThemePartCommand(host, parent, 0, tr("Theme Effects"))
{
    for (const ThemeEffects &effects : ThemeEffects::all())
        dataSource()->addElement(new EffectsItem(dataSource(), effects));
    dataSource()->setDirty(false);
}

void KxVynThemeEffectsCommand::applyTo(ITheme *theme, int index) const
{
    const drawing::ThemeBaseStyles *before = theme->baseStyles();
    auto styles = before ? std::make_unique<drawing::ThemeBaseStyles>(*before) : std::make_unique<drawing::ThemeBaseStyles>();
    drawing::ThemeFormatScheme *scheme = ThemeEffects::all()[size_t(index)].makeScheme();
    // Backgrounds stay as they are.
    const drawing::ThemeFormatScheme *old = styles->formatScheme();
    for (int i = 1; old && i <= old->backgroundFillCount(); ++i)
        scheme->addBackgroundFill(old->backgroundFillAt(i));
    styles->setFormatScheme(scheme);
    theme->setBaseStyles(styles.release());
}

bool KxVynThemeEffectsCommand::isIn(ITheme *theme, int index) const
{
    const drawing::ThemeFormatScheme *scheme = theme->baseStyles() ? theme->baseStyles()->formatScheme() : nullptr;
    return scheme && scheme->nameText() == QLatin1String(ThemeEffects::all()[size_t(index)].name);
}

KxVynThemeColorsCommand::KxVynThemeColorsCommand(QObject *host, QObject *parent)
    : KxVynThemePartCommand(host, parent, KOfferedDesign::Colors, tr("Theme Colors"))
{
}

KxVynThemeFontsCommand::KxVynThemeFontsCommand(QObject *host, QObject *parent)
    : KxVynThemePartCommand(host, parent, KOfferedDesign::Fonts, tr("Theme Fonts"))
{
}
