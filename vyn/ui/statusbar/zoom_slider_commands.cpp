// The zoom of what the window shows, on the status bar and the ribbon.
#include "core/app/command/command_factory.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/ribbon/status_commands.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"

#include <QMenu>

namespace {

/// Of the pane that people work in, also while another one has the keys; null without a document.
IKPaneInfo *zoomedPane(const KCommand *command)
{
    const KxMainWindow *host = command->mainWindow();
    IKMainWindow *core = host ? host->coreMainWindow() : nullptr;
    auto *window = dynamic_cast<IKVynWindow *>(core && host->currentDocumentWindow() ? core->activeWindow() : nullptr);
    IKVynViewPage *page = window ? window->GetActiveViewPage() : nullptr;
    const bool zooms = page && page->GetIndex() != ViewPage::Reading;
    return zooms ? zbase::queryInterface<IKPaneInfo>(page->GetMainView()).get() : nullptr; // the window holds it
}

bool canFit(IKPaneInfo *pane)
{
    return pane && pane->GetZoomMode() == OwnOrFittingZoom;
}

class KxVynStatusZoomSliderCommand : public KStatusZoomSliderCommand {
    Q_OBJECT
public:
    using KStatusZoomSliderCommand::KStatusZoomSliderCommand;

    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *slider = static_cast<KZoomSlider *>(KStatusZoomSliderCommand::createPocketWidget(parent));
        slider->fitButton()->setToolTip(tr("Fit to Window"));
        connect(slider->fitButton(), &QAbstractButton::clicked, this, [this] {
            if (IKPaneInfo *pane = zoomedPane(this))
                pane->SetFit(1);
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
        if (!pane || FAILED(pane->GetZoom(&percent)))
            return;
        const QPair<int, int> range(pane->GetMinZoom(), pane->GetMaxZoom());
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
        int fits = 0;
        pane->GetFitFlag(&fits);
        QMenu menu(over);
        QAction *fit = menu.addAction(tr("&Fit to Window"));
        fit->setEnabled(canFit(pane));
        fit->setCheckable(true);
        fit->setChecked(fits);
        menu.addSeparator();
        for (const int percent : { 400, 200, 100, 66, 50, 33 }) {
            QAction *entry = menu.addAction(QStringLiteral("%1%").arg(percent));
            entry->setData(percent);
            entry->setCheckable(true);
            entry->setChecked(!fits && zoom() == percent);
        }
        const QSize size = menu.sizeHint();
        const QAction *chosen = menu.exec(over->mapToGlobal(QPoint(over->width() - size.width(), -size.height())));
        pane = zoomedPane(this);
        if (chosen && pane)
            chosen == fit ? pane->SetFit(1) : pane->SetZoomPercent(chosen->data().toInt());
    }

    QPair<int, int> m_range;
};

class KxVynZoomFitCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(canFit(zoomedPane(this))); }
    void onTriggered() override
    {
        if (IKPaneInfo *pane = zoomedPane(this))
            pane->SetFit(1);
    }
};

const KCommandRegistration<KxVynStatusZoomSliderCommand, KxMainWindow> slider(u"KxVynStatusZoomSliderCommand");
const KCommandRegistration<KxVynZoomFitCommand, KxMainWindow> fit(u"KxVynZoomFitCommand");

}

#include "zoom_slider_commands.moc"
