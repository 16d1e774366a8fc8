// What goes on beside people's work, on the status bar: saving, downloads, films.
#include "core/app/command/command_factory.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/runtime/running_work.h"

#include <QCoreApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QProgressBar>
#include <QTimer>
#include <QToolButton>

namespace {

/// The oldest work with a button that stops it; with several, the button lists all.
class KVynProgressBar : public QWidget {
public:
    explicit KVynProgressBar(QWidget *parent)
        : QWidget(parent)
        , m_title(new QLabel(this))
        , m_bar(new QProgressBar(this))
        , m_left(new QLabel(this))
        , m_open(new QToolButton(this))
        , m_cancel(new QToolButton(this))
        , m_patience(new QTimer(this))
    {
        constexpr int Patience = 500; ///< milliseconds; what ends sooner would only flicker
        auto *row = new QHBoxLayout(this);
        row->setContentsMargins(px(4), 0, px(4), 0);
        row->setSpacing(px(6));
        // The time comes and goes; people's way to the button must not change with it.
        for (QWidget *part : std::initializer_list<QWidget *> { m_title, m_bar, m_open, m_cancel, m_left })
            row->addWidget(part);
        m_bar->setFixedSize(px(100), px(10));
        m_bar->setTextVisible(false);
        m_cancel->setObjectName(QStringLiteral("cancelWork"));
        m_cancel->setAutoRaise(true);
        m_cancel->setText(QStringLiteral("\u2715"));
        m_open->setAutoRaise(true);
        m_open->setText(QCoreApplication::translate("KVynProgressBar", "Open"));
        // The list is read again at the click, because the work shown at the last sync() may have
        // ended since.
        connect(m_open, &QToolButton::clicked, this, [] {
            const QVector<KRunningWork *> works = KRunningWork::all();
            if (!works.isEmpty())
                works.first()->openResult();
        });
        m_patience->setSingleShot(true);
        m_patience->setInterval(Patience);
        connect(m_patience, &QTimer::timeout, this, [this] { show(); });
        connect(m_cancel, &QToolButton::clicked, this, [this] { cancel(); });
        connect(KRunningWorks::instance(), &KRunningWorks::changed, this, [this] { sync(); });
        // Each bar hears this signal from the one shared instance; only the bar in the active
        // window opens its list, so that several windows don't open one each.
        connect(KRunningWorks::instance(), &KRunningWorks::listWanted, this, [this] {
            if (isActiveWindow())
                showList();
        });
        // An explicit hide() keeps Qt from showing the bar along with its parent, and makes
        // isHidden() true for sync(), which then runs at once in case work is already going on.
        hide();
        sync();
    }

private:
    void sync()
    {
        const QVector<KRunningWork *> works = KRunningWork::all();
        if (works.isEmpty()) {
            // Work that ends within the half second stops the timer here, so the bar never appears
            // for it.
            m_patience->stop();
            hide();
            return;
        }
        // A running timer isn't started again. Otherwise work that reports changes more often than
        // every 500 milliseconds would put off the bar for as long as it runs.
        if (isHidden() && !m_patience->isActive())
            m_patience->start();
        const KRunningWork *first = works.first();
        const QString more = first->isDone()
            ? QCoreApplication::translate("KVynProgressBar", "%1, and %2 more") // "“Talk.mp4” is ready"
            : QCoreApplication::translate("KVynProgressBar", "%1 and %2 more");
        // "Making a film and 1 more" doesn't count what is made already.
        const auto alike = std::count_if(works.begin(), works.end(), [=](KRunningWork *work) { return work->isDone() == first->isDone(); });
        // The count includes the first work itself, hence the 1 taken off. With two works running
        // and one done, and a running one first, alike is 2 and the title says "and 1 more".
        m_title->setText(alike > 1 ? more.arg(first->title()).arg(alike - 1) : first->title());
        // Nobody plans by seconds.
        constexpr int Worthwhile = 20, Minute = 60;
        const int left = first->secondsLeft();
        // Hides short times, and negative ones as well.
        m_left->setVisible(left >= Worthwhile);
        m_bar->setVisible(!first->isDone());
        m_open->setVisible(first->isDone());
        // The seconds are padded to two digits: 65 seconds give "1:05 left", 90 give "1:30 left".
        m_left->setText(QCoreApplication::translate("KVynProgressBar", "%1:%2 left").arg(left / Minute).arg(left % Minute, 2, 10, QLatin1Char('0')));
        // A negative percentage means that the progress isn't known. A range from 0 to 0 makes
        // QProgressBar show a busy indicator instead of a share.
        m_bar->setRange(0, first->percent() < 0 ? 0 : 100);
        m_bar->setValue(first->percent());
        // One work that can be cancelled is enough, even if it isn't the first, because with
        // several the button opens the list, where each has its own entry.
        m_cancel->setVisible(std::any_of(works.begin(), works.end(), [](KRunningWork *work) { return work->canCancel(); }));
        m_cancel->setToolTip(first->isDone() ? QCoreApplication::translate("KVynProgressBar", "Close") : QCoreApplication::translate("KVynProgressBar", "Cancel"));
    }

    // Acts at once only if there is exactly one work, since otherwise it would be unclear which
    // one people mean.
    void cancel()
    {
        const QVector<KRunningWork *> works = KRunningWork::all();
        if (works.size() == 1) {
            works.first()->cancel();
            return;
        }
        showList();
    }

    void showList()
    {
        auto *menu = new QMenu(this);
        for (KRunningWork *work : KRunningWork::all()) {
            // It may end while the menu is open; its entry goes with it.
            const bool isDone = work->isDone();
            // The work is the parent of its entry, so deleting the work deletes the action, and Qt
            // takes it out of the menu. The value of isDone is kept for the click: an entry that
            // says "Cancel" still cancels if the work gets done while the menu is open, rather
            // than opening a result.
            auto *entry = new QAction(isDone ? work->title() : QCoreApplication::translate("KVynProgressBar", "Cancel: %1").arg(work->title()), work);
            entry->setEnabled(work->canCancel());
            connect(entry, &QAction::triggered, work, [work, isDone] { isDone ? work->openResult() : work->cancel(); });
            menu->addAction(entry);
        }
        const QRect button = KPopupWidget::getWidgetGlobalRect(m_cancel);
        // Opens the menu upwards, its lower edge at the top of the button: with the button at 700
        // and a menu 80 high, it starts at 620.
        showMenu(menu, button.topLeft() - QPoint(0, menu->sizeHint().height()), button);
    }

    QLabel *m_title;
    QProgressBar *m_bar;
    QLabel *m_left;
    QToolButton *m_open, *m_cancel;
    QTimer *m_patience;
};

class KxVynStatusProgressBarCommand : public KStatusItemCommand {
public:
    using KStatusItemCommand::KStatusItemCommand;
    // The command needs no update() of its own, because the widget follows the running works
    // through their signals.
    QWidget *createPocketWidget(QWidget *parent) override { return new KVynProgressBar(parent); }
};

const KCommandRegistration<KxVynStatusProgressBarCommand, KxMainWindow> s_progress(u"KxVynStatusProgressBarCommand");

}
