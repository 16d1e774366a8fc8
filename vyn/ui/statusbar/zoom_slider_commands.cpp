// The zoom of what the window shows, on the status bar and the ribbon.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/ribbon/status_commands.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/ui/statusbar/shown_window.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QSpinBox>
#include <QWidgetAction>

namespace {

/// Of the pane that people work in, also while another one has the keys; null without a document.
IKPaneInfo *zoomedPane(const KCommand *command)
{
    // The cast gives null for a missing window as well as for one of another kind, and the checks
    // after it pass that null on to the caller.
    auto *window = dynamic_cast<IKVynWindow *>(shownWindow(command));
    IKVynViewPage *page = window ? window->GetActiveViewPage() : nullptr;
    // The reading view counts like a missing document: the slider hides and the fit command is
    // disabled.
    const bool zooms = page && page->GetIndex() != ViewPage::Reading;
    return zooms ? zbase::queryInterface<IKPaneInfo>(page->GetMainView()).get() : nullptr; // the window holds it
}

// True for a pane whose mode allows fitting; a null pane gives false, so callers needn't check it
// first.
bool canFit(IKPaneInfo *pane)
{
    return pane && pane->GetZoomMode() == OwnOrFittingZoom;
}

// Moves the zoom both ways: update() reads it from the pane into the slider, and onZoomChosen()
// writes a chosen one back. The pane is looked up for each action instead of being kept, because
// another document or view may be in front by then.
class KxVynStatusZoomSliderCommand : public KStatusZoomSliderCommand {
    Q_OBJECT
public:
    using KStatusZoomSliderCommand::KStatusZoomSliderCommand;

    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *slider = static_cast<KZoomSlider *>(KStatusZoomSliderCommand::createPocketWidget(parent));
        slider->fitButton()->setToolTip(tr("Fit slide to current window"));
        // Where fitting isn't possible, the button goes to 100 % instead.
        connect(slider->fitButton(), &QAbstractButton::clicked, this, [this] {
            if (IKPaneInfo *pane = zoomedPane(this))
                canFit(pane) ? pane->SetFit(1) : pane->SetZoomPercent(100);
        });
        connect(slider, &KZoomSlider::zoomButtonClicked, this, [this, slider] { chooseZoom(slider); });
        connect(this, &KxVynStatusZoomSliderCommand::rangeChanged, slider, &KZoomSlider::setRange);
        return slider;
    }

    void update() override
    {
        IKPaneInfo *pane = zoomedPane(this);
        setVisible(pane);
        float percent = 100;
        // When the pane can't tell its zoom, the last range and value stay.
        if (!pane || FAILED(pane->GetZoom(&percent)))
            return;
        const QPair<int, int> range(pane->GetMinZoom(), pane->GetMaxZoom());
        // exchange() stores the new range and returns the old one, so the signal goes out only on
        // a change. m_range starts as 0 to 0, so the first real range is sent as well. It goes out
        // before the zoom is set, so that sliders know the limits before the new value.
        if (std::exchange(m_range, range) != range)
            Q_EMIT rangeChanged(range.first, range.second);
        setZoom(qRound(percent));
    }

Q_SIGNALS:
    void rangeChanged(int lowest, int highest);

protected:
    void onZoomChosen(int percent) override
    {
        KStatusZoomSliderCommand::onZoomChosen(percent);
        if (IKPaneInfo *pane = zoomedPane(this))
            pane->SetZoomPercent(percent);
    }

private:
    void chooseZoom(QWidget *over)
    {
        IKPaneInfo *pane = zoomedPane(this);
        if (!pane)
            return;
        // Stays 0, meaning not fitting, if the pane gives no answer.
        int fits = 0;
        pane->GetFitFlag(&fits);
        auto *menu = new QMenu(over);
        menu->addSection(tr("Zoom Level"));
        QAction *fit = menu->addAction(tr("&Fit Selection"));
        fit->setEnabled(canFit(pane));
        fit->setCheckable(true);
        fit->setChecked(fits);
        for (const int percent : { 400, 200, 100, 66, 50, 33 }) {
            QAction *entry = menu->addAction(QStringLiteral("%1%").arg(percent));
            entry->setData(percent);
            entry->setCheckable(true);
            // While the slide fits, only the fit entry is checked, even if the fitted zoom happens
            // to be 100 %. zoom() holds whole percents, so 66.4 in the pane checks the entry for
            // 66.
            entry->setChecked(!fits && zoom() == percent);
        }
        auto *row = new QWidgetAction(menu);
        auto *field = new QWidget(menu);
        auto *other = new QSpinBox(field);
        auto *label = new QLabel(tr("P&ercent:"), field);
        label->setBuddy(other);
        // Must come before setValue(): a new QSpinBox ends at 99 and would cut a zoom of 200 down
        // to that.
        other->setRange(pane->GetMinZoom(), pane->GetMaxZoom());
        other->setSuffix(QStringLiteral(" %"));
        other->setValue(zoom());
        auto *fieldLayout = new QHBoxLayout(field);
        fieldLayout->addWidget(label);
        fieldLayout->addWidget(other, 1);
        row->setDefaultWidget(field);
        menu->addSeparator();
        menu->addAction(row);
        // Enter takes what was typed.
        connect(other, &QSpinBox::editingFinished, this, [this, other] {
            // editingFinished also comes when the field merely loses the focus. Without the
            // comparison, the shown percent would then be set as a fixed zoom though nobody had
            // typed anything.
            if (IKPaneInfo *shown = zoomedPane(this); shown && other->value() != zoom())
                shown->SetZoomPercent(other->value());
        });
        // Queued, so that the spin box is done with the key and has reported its value before the
        // menu closes.
        connect(other->findChild<QLineEdit *>(), &QLineEdit::returnPressed, menu, &QMenu::close, Qt::QueuedConnection);
        // The fit entry carries no number, so it is recognized by its pointer; the percent entries
        // bring theirs as data.
        connect(menu, &QMenu::triggered, this, [this, fit](const QAction *chosen) {
            if (IKPaneInfo *shown = zoomedPane(this))
                chosen == fit ? shown->SetFit(1) : shown->SetZoomPercent(chosen->data().toInt());
        });
        // Puts the menu right above the widget with the right edges in line. For a widget 200 wide
        // and a menu of 120 by 260, the corner is at 80, -260 in the widget's coordinates.
        const QSize size = menu->sizeHint();
        showMenu(menu, over->mapToGlobal(QPoint(over->width() - size.width(), -size.height())), KPopupWidget::getWidgetGlobalRect(over));
    }

    QPair<int, int> m_range;
};

class KxVynZoomFitCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(canFit(zoomedPane(this))); }
    /// A second time leads back to the true size.
    void onTriggered() override
    {
        int fits = 0;
        // If the pane can't say whether it fits, nothing changes.
        if (IKPaneInfo *pane = zoomedPane(this); pane && SUCCEEDED(pane->GetFitFlag(&fits)))
            fits ? pane->SetZoomPercent(100) : pane->SetFit(1);
    }
};

/// Usual zooms to choose from, and any other to type.
class KxVynZoomComboCommand : public KxComboBoxCommand {
    Q_OBJECT
public:
    KxVynZoomComboCommand(QObject *host, QObject *parent)
        : KxComboBoxCommand(host, parent)
    {
        setEditable(true);
        setLineEditWidth(52);
    }
    void zavUpdate(IActionTarget *target) override
    {
        if (!isNeedUpdate())
            return;
        // The list is refreshed first, because the text for fitting is taken from its last entry.
        updateItems(target);
        // Stays at Fits if the target gives no value, and the last entry is shown then.
        ZVALUE percent = Fits;
        askState(target, StateValue, nullptr, &percent);
        const QString text = int(percent) == Fits ? itemList().value(itemList().size() - 1) : QStringLiteral("%1 %").arg(int(percent));
        if (text != selectedText())
            setSelectedText(text);
    }
    void comboBoxTriggered(const QString &text) override
    {
        bool isNumber = false;
        // Strips a copy, because the unchanged text is still needed for the search in the list.
        const int percent = QString(text).remove(QLatin1Char('%')).trimmed().toInt(&isNumber);
        // A positive number wins, so "150 %" gives 150. The last entry of the list gives Fits,
        // which is -1. Other input, such as "0" or "87.5", gives 0 and leads to the warning.
        m_zoom = isNumber && percent > 0 ? percent : itemList().indexOf(text) == itemList().size() - 1 ? int(Fits) : 0;
        // m_zoom is set before the command runs, because Get() passes it on from there.
        if (m_zoom)
            onTriggered();
        else
            KxApplication::messageBox(tr("This is not a valid measurement."), BoxWarning);
    }
    HRESULT Get(const GUID *, ULONG code, void *, void *out) override { return answerNumber(code, m_zoom, out); }

private:
    enum { Fits = -1 };
    int m_zoom = 0; ///< that the core command applies
};

const KCommandRegistration<KxVynStatusZoomSliderCommand, KxMainWindow> slider(u"KxVynStatusZoomSliderCommand");
const KCommandRegistration<KxVynZoomComboCommand, KxMainWindow> combo(u"KxVynZoomComboCommand");
const KCommandRegistration<KxVynZoomFitCommand, KxMainWindow> fit(u"KxVynZoomFitCommand");

}

#include "zoom_slider_commands.moc"
