#pragma once
#include "core/app/dialog/reading_time.h"
#include "core/base/notify_records.h"

#include <QDateTime>
#include <QTimer>
#include <QWidget>

class KVPresentation;
class QLabel;
class QPushButton;

/// People have chosen what others saved since: their own work isn't lost where it was saved before.
struct NewerFileQuestion : zavQueryCloseNotify {
    using zavQueryCloseNotify::zavQueryCloseNotify;
};

/// Above the slides: what people should know of the presentation that they opened, one notice at a time.
class KxVynDrTipWidget : public QWidget {
    Q_OBJECT
public:
    /// presentation: lives longer.
    KxVynDrTipWidget(KVPresentation *presentation, QWidget *parent);

    /// Shows have nothing above their slides.
    void setWanted(bool wanted);

private:
    void showNext();
    /// Others may save the file, put another one in its place, or work with it.
    void lookForNewer();
    void tellWhoHasIt(const QString &user);
    /// Whoever made the presentation may have asked that saving takes the names off remarks, also those that people write now.
    void tellOfLostNames();

    KVPresentation *const m_presentation;
    QLabel *m_text;
    QPushButton *m_button;
    bool m_isWanted = true;
    QTimer m_looking;
    ReadingTime m_reading; ///< the second click on a file's name would agree to what that file wants
    QDateTime m_told; ///< the newer file that people have heard of
    bool m_wasTaken = false; ///< by somebody else, when it was looked at last
};
