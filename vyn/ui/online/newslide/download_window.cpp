#include "vyn/ui/online/newslide/download_window.h"

#include "core/app/style/style.h"
#include "core/runtime/name_list.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

ZDownloadWindow::ZDownloadWindow(const QString &slide, QWidget *parent)
    : QDialog(parent)
    , m_slide(slide)
    , m_text(new QLabel)
    , m_bar(new QProgressBar)
{
    setWindowTitle(tr("New Slide"));
    setMinimumWidth(px(400));
    auto *buttons = new QDialogButtonBox;
    m_retry = buttons->addButton(tr("&Retry"), QDialogButtonBox::ActionRole);
    m_cancel = buttons->addButton(QDialogButtonBox::Cancel);
    m_text->setWordWrap(true);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_text);
    layout->addWidget(m_bar);
    layout->addWidget(buttons);
    connect(m_retry, &QPushButton::clicked, this, &ZDownloadWindow::retryDownLoad);
    connect(m_cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(this, &QDialog::rejected, this, &ZDownloadWindow::cancelDownload);
}

void ZDownloadWindow::showDownloadPage()
{
    m_text->setText(withNames(tr("“%1” is being downloaded."), { m_slide }));
    m_retry->hide();
    m_bar->show();
    setDownloadPercent(0, -1);
    constexpr int Moment = 500;
    QTimer::singleShot(Moment, this, &QWidget::show);
}

void ZDownloadWindow::setDownloadPercent(qint64 received, qint64 total)
{
    m_bar->setRange(0, total > 0 ? 100 : 0);
    m_bar->setValue(total > 0 ? int(100 * received / total) : 0);
}

void ZDownloadWindow::showFailedPage(const QString &why)
{
    m_text->setText(withNames(tr("“%1” can't be downloaded: %2"), { m_slide }, { why }));
    m_bar->hide();
    m_retry->show();
    m_retry->setFocus();
    show();
}
