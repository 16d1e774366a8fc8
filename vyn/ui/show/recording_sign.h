#pragma once
#include "core/base/ptr.h"

#include <QLabel>
#include <QTimer>

#include <functional>

struct IKShowProgress;

/// Tells the speaker that the show is recorded. Hidden while it isn't.
class RecordingSign : public QLabel {
    Q_OBJECT
public:
    /// Asked for the running show; the speaker's desk has another one each time.
    using Show = std::function<zbase::tv_stdptr<IKShowProgress>()>;
    RecordingSign(QWidget *parent, Show show);

private:
    void refresh();

    const Show m_show;
    QTimer m_watch;
};
