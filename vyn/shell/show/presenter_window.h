#pragma once
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

#include <memory>

class QLabel;
class QTextEdit;
class SlideImgGenerator;
struct IKSlideShowWindow;
struct IKVynView;
struct ISlide;

/// What the speaker sees while others see the show: the slide, the next one, his notes and the time. Keys and the wheel
/// work as in the show itself.
class KxVynPresenterWindow : public QWidget, public KxWindowCoreNotify {
    Q_OBJECT
public:
    explicit KxVynPresenterWindow(IKSlideShowWindow *show);
    ~KxVynPresenterWindow() override;
    void showForSpeaker();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool windowCoreNotify(IKWindow *window, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    class Picture;

    IKVynView *view() const;
    void run(uint32_t command);
    void refresh();
    void refreshTime();
    /// Displays came or went: what only the speaker may see is never shown to everybody.
    void findDisplay();
    QImage pictureOf(ISlide *slide, const QSize &size);

    IKSlideShowWindow *m_show; ///< null once it is over
    std::unique_ptr<SlideImgGenerator> m_generator;
    Picture *m_current, *m_next;
    QTextEdit *m_notes;
    QLabel *m_time, *m_elapsed, *m_number;
    QElapsedTimer m_since;
    QTimer m_clock, m_refreshing;
    int m_wheel = 0;
    bool m_hasOwnDisplay = false;
};
