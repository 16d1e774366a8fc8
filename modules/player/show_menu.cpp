// What a right click in a show offers.
#include "core/runtime/services.h"
#include "modules/player/show_view.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QActionGroup>
#include <QCoreApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QSlider>
#include <QWidgetAction>

namespace {

// The helpers here are no members of KShowView, so the context under which the translations are
// stored is spelled out.
QString text(const char *source)
{
    return QCoreApplication::translate("KShowView", source);
}

// Qt takes a single & in a menu text for a mnemonic and hides it. Doubled, a title such as "Q&A"
// is shown as it is.
QString withoutMnemonic(QString name)
{
    return name.replace(QLatin1Char('&'), QLatin1String("&&"));
}

QIcon iconOf(const QColor &color)
{
    QPixmap pixmap(16, 16);
    pixmap.fill(color);
    return pixmap;
}

/// What people do with the lights. value: nothing when they only look.
void postLights(const char *event, const char *value = nullptr)
{
    ZDcInfoC::Fields fields { { "workboard", "vyn" }, { "page_name", "show_menu" }, { "zlm", "show.show_menu.0.0" },
        { "element_name", "focuspoint" }, { "element_type", "page" } };
    // Without a value the event says only that the menu was seen; with one it also names what was
    // chosen or set.
    if (value) {
        fields.insert("key", "focuspoint_type");
        fields.insert("value", value);
    }
    ZDcInfoC::instance()->postGeneralEvent(QLatin1String(event), fields);
}
constexpr char Shown[] = "top_vyn_show_display", Clicked[] = "top_vyn_show_click";

/// A slider with its name, for a value in percent. usage: its name in the operation log.
void addSlider(QMenu *menu, const QString &name, int least, int most, int *value, const char *usage, const std::function<void()> &changed)
{
    // The row and the action below have the menu as parent, so they are deleted along with it.
    auto *row = new QWidget(menu);
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(28, 2, 12, 2);
    auto *label = new QLabel(name, row);
    label->setMinimumWidth(50);
    auto *slider = new QSlider(Qt::Horizontal, row);
    slider->setRange(least, most);
    slider->setValue(*value);
    slider->setMinimumWidth(100);
    layout->addWidget(label);
    layout->addWidget(slider);
    const auto percent = [](int number) { return QStringLiteral("%1 %").arg(number); };
    auto *number = new QLabel(percent(*value), row);
    // Room for the longest text, such as "300 %", keeps the slider from changing its width while
    // the number grows.
    number->setMinimumWidth(number->fontMetrics().horizontalAdvance(percent(most)));
    layout->addWidget(number);
    // The value is written before changed() is called, because that repaints with it. value is a
    // pointer into the caller's settings and has to stay valid as long as the slider can move.
    QObject::connect(slider, &QSlider::valueChanged, menu, [=](int now) {
        *value = now;
        number->setText(percent(now));
        changed();
    });
    // Logged on release, so that one drag gives one entry and not one for each step on the way.
    QObject::connect(slider, &QSlider::sliderReleased, menu, [usage] { postLights(Clicked, usage); });
    auto *action = new QWidgetAction(menu);
    action->setDefaultWidget(row);
    menu->addAction(action);
}

}

// Call it only while a show runs, since m_show and m_order are read while the menu is built. point
// counts in the view.
void KShowView::openMenu(const QPoint &point)
{
    auto *menu = new QMenu;
    // The show may end while the menu is open.
    const zbase::tv_stdptr<vynoldapi::SlideShowView> self(this);
    // Wraps what an entry does: self keeps the view alive for as long as the action exists, and
    // act is skipped when m_order has gone because the show has ended meanwhile.
    const auto add = [&](QMenu *to, const QString &name, std::function<void()> act) {
        return to->addAction(name, menu, [self, this, act = std::move(act)] {
            if (m_order)
                act();
        });
    };
    // Qt shows what follows the tab in the shortcut column. That is only text; no key is bound
    // here.
    const auto command = [&](QMenu *to, const char *name, uint32_t id, const char *key = "") {
        return add(to, text(name) + QLatin1Char('\t') + QLatin1String(key), [=] { run(id); });
    };

    command(menu, "&Next", ShowCommand::Next, "N");
    command(menu, "&Previous", ShowCommand::Previous, "P")->setEnabled(CanGoBack());
    command(menu, "First Slide", ShowCommand::First, "Home");
    command(menu, "Last Slide", ShowCommand::Last, "End");
    command(menu, "Last &Viewed", ShowCommand::LastViewed);

    QMenu *slides = menu->addMenu(text("&Go to Slide"));
    // A long list of slides scrolls with this style instead of spreading over several columns.
    slides->setStyleSheet(QStringLiteral("QMenu { menu-scrollable: 1; }"));
    ISlides *all = m_show->object<IPresentation>()->slides();
    int count = 0;
    all->getCount(&count);
    constexpr int MostInMenu = 60;
    for (int i = 0; i < qMin(count, MostInMenu); ++i) {
        ISlide *slide = all->item(i);
        // The third slide reads "3  Title", or "(3)  Title" when hidden. The number is filled in
        // before the title, so a "%1" within a title isn't taken for a placeholder. simplified()
        // turns line breaks into spaces, which keeps the entry on one line.
        const QString name = QString(slide->isHidden() ? QStringLiteral("(%1)  %2") : QStringLiteral("%1  %2"))
                                 .arg(i + 1)
                                 .arg(getSlideTitleText(slide).simplified().left(60));
        // GotoSlide() counts from 1, the loop from 0.
        QAction *action = add(slides, withoutMnemonic(name), [=] { GotoSlide(i + 1); });
        action->setCheckable(true);
        // At the end of the show there is no current slide, and no entry is checked.
        action->setChecked(slide == m_order->slide());
    }
    // With 75 slides the menu lists the first 60, and this entry leads to the rest.
    if (count > MostInMenu)
        command(slides, "All Slides...", ShowCommand::AllSlides, "Ctrl+S");
    const QStringList names = m_show->GetNamedShows();
    // Without named shows there is no submenu; shows is null then, and the loop below doesn't run.
    QMenu *shows = names.isEmpty() ? nullptr : menu->addMenu(text("&Custom Show"));
    for (const QString &name : names)
        add(shows, withoutMnemonic(name), [=] { PlayNamedShow(name, false); });

    menu->addSeparator();
    QMenu *screen = menu->addMenu(text("S&creen"));
    // Only the label depends on the present cover; the command is the same for covering and for
    // showing the slide again.
    command(screen, m_cover == Qt::black ? "Show Slide" : "&Black Screen", ShowCommand::BlackScreen, "B");
    command(screen, m_cover == Qt::white ? "Show Slide" : "&White Screen", ShowCommand::WhiteScreen, "W");
    QAction *ink = command(screen, "Show Ink Annotations", ShowCommand::ShowHideInk, "Ctrl+M");
    ink->setCheckable(true);
    ink->setChecked(m_showsInk);
    fillPointerMenu(menu->addMenu(text("P&ointer Options")));
    // Unlike the covers above, pausing and resuming are two commands, so label and command have to
    // change together.
    command(menu, m_paused ? "Re&sume" : "Pau&se", m_paused ? ShowCommand::Resume : ShowCommand::Pause, "S");
    command(menu, "Speaker No&tes...", ShowCommand::SpeakerNotes)->setEnabled(m_order->slide());
    command(menu, "&Help", ShowCommand::Help, "F1");
    menu->addSeparator();
    command(menu, "&End Show", ShowCommand::EndShow, "Esc");
    int x = point.x(), y = point.y();
    // Changes x and y in place from the view to the screen, which is what popUp() expects.
    MapToGlobal(&x, &y);
    popUp(menu, { x, y });
}

// x and y are passed on as they are, so they have to be screen coordinates. Fails when no show
// runs.
HRESULT KShowView::OpenLightsMenu(int x, int y)
{
    if (!m_order)
        return E_FAIL;
    auto *menu = new QMenu;
    fillLightsMenu(menu);
    // fillLightsMenu() doesn't log that the menu is seen, so whoever shows it does;
    // fillPointerMenu() uses aboutToShow for that.
    postLights(Shown);
    popUp(menu, { x, y });
    return S_OK;
}

// Takes over the menu, which deletes itself when it closes. popup() returns at once, so the caller
// goes on while the menu is open.
void KShowView::popUp(QMenu *menu, const QPoint &corner)
{
    const zbase::tv_stdptr<vynoldapi::SlideShowView> self(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The slide waits for whoever reads the menu.
    QObject::connect(menu, &QObject::destroyed, [self, this, menu] {
        // Another menu may have taken its place already, and that one must stay noted.
        if (m_menu == menu)
            m_menu = nullptr;
        if (m_order)
            goOn();
    });
    GetCursor()->setVisible(true);
    // Otherwise the timer could still fire while somebody reads the menu.
    m_pointerRests.stop();
    // Set before goOn() is called below, and cleared before it is called again when the menu goes,
    // so that it finds the present state both times.
    m_menu = menu;
    menu->popup(corner);
    goOn();
}

// The check marks don't exclude each other by themselves. isOn is worked out while the menu is
// filled, which openMenu() and OpenLightsMenu() do anew each time.
QAction *KShowView::addChoice(QMenu *menu, const char *name, bool isOn, const std::function<void()> &act)
{
    const zbase::tv_stdptr<vynoldapi::SlideShowView> self(this);
    QAction *action = menu->addAction(text(name), menu, [self, this, act] {
        if (m_order)
            act();
    });
    action->setCheckable(true);
    action->setChecked(isOn);
    return action;
}

void KShowView::fillPointerMenu(QMenu *menu)
{
    const auto command = [&](QMenu *to, const char *name, bool isOn, uint32_t id, const char *key = "") {
        QAction *action = addChoice(to, name, isOn, [=] { run(id); });
        action->setText(action->text() + QLatin1Char('\t') + text(key));
        return action;
    };
    // The three pens share one tool and differ only in m_pointer.pen, so both have to match.
    const auto isPen = [this](InkStroke::Pen pen) { return m_pointer.tool == ShowPointer::Pen && m_pointer.pen == pen; };

    command(menu, "&Arrow", m_pointer.tool == ShowPointer::Arrow, ShowCommand::Arrowhead, "Ctrl+A");
    command(menu, "&Ballpoint Pen", isPen(InkStroke::Ballpoint), ShowCommand::BallpointPen, "Ctrl+P");
    command(menu, "&Felt Tip Pen", isPen(InkStroke::Felt), ShowCommand::WatercolorPen);
    command(menu, "&Highlighter", isPen(InkStroke::Highlighter), ShowCommand::Highlighter, "Ctrl+I");

    QMenu *forms = menu->addMenu(text("&Draw"));
    // The order has to follow the values of m_pointer.form, because the loop compares that with
    // the index.
    static constexpr std::pair<const char *, uint32_t> kForms[] = { { "Freeform", ShowCommand::DrawScribble },
        { "Line", ShowCommand::DrawLine }, { "Wave", ShowCommand::DrawWave }, { "Rectangle", ShowCommand::DrawRectangle } };
    for (int i = 0; i < 4; ++i)
        command(forms, kForms[i].first, m_pointer.form == i, kForms[i].second);
    QMenu *colors = menu->addMenu(text("Ink &Color"));
    static constexpr std::pair<const char *, QRgb> kColors[] = { { "Red", 0xFFFF0000 }, { "Orange", 0xFFFF9900 },
        { "Yellow", 0xFFFFFF00 }, { "Green", 0xFF00B050 }, { "Blue", 0xFF0070C0 }, { "Purple", 0xFF7030A0 },
        { "Black", 0xFF000000 }, { "White", 0xFFFFFFFF } };
    for (const auto &color : kColors) {
        const QColor ink = QColor::fromRgba(color.second);
        // Choosing a color also picks up the pen, so somebody who was erasing can draw right away.
        QAction *action = addChoice(colors, color.first, m_pointer.inkColor == ink, [=] {
            m_pointer.inkColor = ink;
            choose(ShowPointer::Pen);
        });
        action->setIcon(iconOf(ink));
    }
    menu->addSeparator();
    command(menu, "E&raser", m_pointer.tool == ShowPointer::Eraser, ShowCommand::EraserOne, "Ctrl+E");
    // This does something once and has no state to show, so the check mark that addChoice() gave
    // it is taken away.
    command(menu, "Erase All Ink on &Slide", false, ShowCommand::EraserAll, "E")->setCheckable(false);
    menu->addSeparator();

    fillLightsMenu(menu);
    QObject::connect(menu, &QMenu::aboutToShow, [] { postLights(Shown); });

    menu->addSeparator();
    QMenu *arrow = menu->addMenu(text("Arrow &Options"));
    static constexpr const char *kArrows[] = { "Automatic", "Visible", "Hidden" };
    // The index becomes the enumerator, so kArrows has to keep the order of
    // ShowPointer::Visibility.
    for (int i = 0; i < 3; ++i)
        addChoice(arrow, kArrows[i], m_pointer.arrow == i, [=] { setArrow(ShowPointer::Visibility(i)); });
}

void KShowView::fillLightsMenu(QMenu *menu)
{
    const zbase::tv_stdptr<vynoldapi::SlideShowView> self(this);
    // The sliders below get pointers into these lights and change them directly, without a
    // command.
    ShowPointer::Lights &lights = m_pointer.lights;
    const auto use = [this](QMenu *to, const char *name, ShowPointer::Tool tool, uint32_t id, const char *usage) {
        addChoice(to, name, m_pointer.tool == tool, [=] {
            postLights(Clicked, usage);
            run(id);
        });
    };
    QMenu *laser = menu->addMenu(text("&Laser Pointer"));
    // The place in this table is the value stored in laserColor: 0 for red, 1 for green, 2 for
    // purple.
    static constexpr std::pair<const char *, const char *> kLasers[] = { { "Red", "LaserPen1" }, { "Green", "LaserPen2" }, { "Purple", "LaserPen3" } };
    for (int i = 0; i < 3; ++i) {
        addChoice(laser, kLasers[i].first, m_pointer.tool == ShowPointer::Laser && lights.laserColor == i, [=] {
            postLights(Clicked, kLasers[i].second);
            // Set before the tool is chosen, so that the laser starts in the new color.
            m_pointer.lights.laserColor = i;
            choose(ShowPointer::Laser);
        });
    }
    // Runs at each move of a slider. The show may have ended by then, so m_show is tested first;
    // self keeps the view, and with it the lights, alive.
    const auto changed = [self, this] {
        if (!m_show)
            return;
        noteLight();
        InvalidateRect(nullptr);
    };
    QMenu *magnifier = menu->addMenu(text("&Magnifier"));
    use(magnifier, "Use Magnifier", ShowPointer::Magnifier, ShowCommand::Magnifier, "Magnifier");
    addSlider(magnifier, text("Scale"), 100, 300, &lights.magnification, "Magnifier1", changed);
    addSlider(magnifier, text("Size"), 5, 95, &lights.magnifierSize, "Magnifier2", changed);
    QMenu *spot = menu->addMenu(text("S&potlight"));
    use(spot, "Use Spotlight", ShowPointer::Spotlight, ShowCommand::Spotlight, "SpotLight");
    addSlider(spot, text("Mask"), 10, 100, &lights.darkness, "SpotLight1", changed);
    addSlider(spot, text("Size"), 5, 95, &lights.spotSize, "SpotLight2", changed);
}
