#include "vyn/ui/galleries/design/theme_parts.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/master.h"
#include "vyn/ui/galleries/design/designs.h"

#include <QPainter>

using zbase::tv_stdptr;

namespace {

const KCommandRegistration<KxVynThemeColorsCommand, KxMainWindow> colors(u"KxVynThemeColorsCommand");
const KCommandRegistration<KxVynThemeFontsCommand, KxMainWindow> fonts(u"KxVynThemeFontsCommand");

int px(double size)
{
    return qRound(KQIVStyle::dpiScaled(size));
}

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
    : KxGalleryCommand(host, parent)
    , m_part(part)
    , m_step(step)
    , m_preview(new KTransPreviewEx(this))
{
    auto *model = new KGalleryAbstractModel(KxApplication::coreApplication(), this);
    model->setColumns(1);
    for (const KOfferedDesign &design : KOfferedDesign::all())
        model->addElement(new PartItem(model, design, part));
    model->setDirty(false);
    setDataSource(model);
    connect(model, &KGalleryAbstractModel::indexHovered, this, &KxVynThemePartCommand::hover);
    connect(m_preview, &KTransPreview::doPreview, this, [this](const QVariantList &arguments) { apply(arguments.value(0).toInt()); });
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
    for (int i = 0; theme && i < KOfferedDesign::all().size(); ++i) {
        if (KOfferedDesign::all()[i].isIn(theme.get(), m_part))
            marked = i;
    }
    dataSource()->setCurrentIndex(marked);
    return KxGalleryCommand::createExtendedWidget(parent);
}

void KxVynThemePartCommand::apply(int index)
{
    for (ISlideBase *target : selectedMasters()) {
        tv_stdptr<ITheme> changed;
        const tv_stdptr<ITheme> now = themeOf(target);
        if (!now || FAILED(now->Clone(changed.put())))
            continue;
        KOfferedDesign::all()[index].applyTo(changed.get(), m_part);
        static_cast<IMasterBase *>(target)->setTheme(changed.get());
        announceThemeChange(target);
    }
}

void KxVynThemePartCommand::hover(int index)
{
    if (index < 0)
        m_preview->endPreview(false);
    else
        m_preview->beginPreviewEx(m_step, { index });
}

void KxVynThemePartCommand::onIndexClicked(int index)
{
    if (m_preview->isInPreview())
        m_preview->endPreview(true);
    else
        changeInStep(KxApplication::coreApplication(), m_step, [&] { apply(index); });
}

KxVynThemeColorsCommand::KxVynThemeColorsCommand(QObject *host, QObject *parent)
    : KxVynThemePartCommand(host, parent, KOfferedDesign::Colors, tr("Theme Colors"))
{
}

KxVynThemeFontsCommand::KxVynThemeFontsCommand(QObject *host, QObject *parent)
    : KxVynThemePartCommand(host, parent, KOfferedDesign::Fonts, tr("Theme Fonts"))
{
}
