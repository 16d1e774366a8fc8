#pragma once
#include <QDialog>

class QLabel;
class QProgressBar;
class QPushButton;

/// How far a slide is on its way. Appears when that takes longer than a moment.
class ZDownloadWindow : public QDialog {
    Q_OBJECT
public:
    ZDownloadWindow(const QString &slide, QWidget *parent);
    void showDownloadPage();
    /// total: -1 when nobody knows.
    void setDownloadPercent(qint64 received, qint64 total);
    void showFailedPage(const QString &why);

Q_SIGNALS:
    void retryDownLoad();
    void cancelDownload(); ///< closed, too

private:
    const QString m_slide;
    QLabel *m_text;
    QProgressBar *m_bar;
    QPushButton *m_retry, *m_cancel;
};
