// What a right click in a show offers.
#include "modules/player/show_view.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QMenu>

static QString text(const char *source)
{
    return QCoreApplication::translate("KShowView", source);
}

void KShowView::openMenu(const QPoint &point)
{
    auto *menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The show may end while the menu is open.
    const zbase::tv_stdptr<vynoldapi::SlideShowView> self(this);
    const auto add = [&](QMenu *to, const QString &name, std::function<void()> act) {
        return to->addAction(name, menu, [self, this, act = std::move(act)] {
            if (m_order)
                act();
        });
    };
    const auto command = [&](QMenu *to, const char *name, uint32_t id) { return add(to, text(name), [=] { run(id); }); };

    command(menu, "Next", ShowCommand::Next);
    command(menu, "Previous", ShowCommand::Previous)->setEnabled(m_order->before());
    command(menu, "Last Viewed", ShowCommand::LastViewed);

    QMenu *slides = menu->addMenu(text("Go to Slide"));
    slides->setStyleSheet(QStringLiteral("QMenu { menu-scrollable: 1; }"));
    ISlides *all = m_show->object<IPresentation>()->slides();
    int count = 0;
    all->getCount(&count);
    for (int i = 0; i < count; ++i) {
        ISlide *slide = all->item(i);
        QString name = QStringLiteral("%1  %2").arg(i + 1).arg(slideTitleText(slide).simplified().left(60));
        if (slide->isHidden())
            name = QStringLiteral("(%1)  %2").arg(i + 1).arg(slideTitleText(slide).simplified().left(60));
        QAction *action = add(slides, name.replace(QLatin1Char('&'), QLatin1String("&&")), [=] { GotoSlide(i + 1); });
        action->setCheckable(true);
        action->setChecked(slide == m_order->slide());
    }
    const QStringList names = m_show->GetNamedShows();
    QMenu *shows = names.isEmpty() ? nullptr : menu->addMenu(text("Custom Show"));
    for (const QString &name : names)
        add(shows, QString(name).replace(QLatin1Char('&'), QLatin1String("&&")), [=] { playNamedShow(name, false); });

    menu->addSeparator();
    QMenu *screen = menu->addMenu(text("Screen"));
    command(screen, "Black Screen", ShowCommand::BlackScreen);
    command(screen, "White Screen", ShowCommand::WhiteScreen);
    QMenu *pointer = menu->addMenu(text("Pointer"));
    command(pointer, "Arrow", ShowCommand::Arrowhead);
    command(pointer, "Pen", ShowCommand::BallpointPen);
    command(pointer, "Erase All Ink on Slide", ShowCommand::EraserAll);
    command(menu, m_paused ? "Resume" : "Pause", m_paused ? ShowCommand::Resume : ShowCommand::Pause);
    menu->addSeparator();
    command(menu, "End Show", ShowCommand::EndShow);

    int x = point.x(), y = point.y();
    MapToGlobal(&x, &y);
    menu->popup({ x, y });
}
