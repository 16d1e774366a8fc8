#pragma once
#include "core/layer/input_recorder.h"
#include "vyn/application/windows/command_route.h"

#include <QDomDocument>
#include <QElapsedTimer>
#include <QObject>

class KxView;
class KxVynRuler;
class QMouseEvent;
struct IKViewportService;

/// Records what people do in the views of documents, and does it again: clicks, drags, typing and commands. Places are
/// kept by what lies there, so they are found again at another zoom and in a window of another size. Other widgets than
/// views and rulers are passed over, so nothing that is typed in a dialog gets into a file.
class KxVynDgRecordOp : public QObject, private IKDrawingRecorderSvr, private CommandListener {
public:
    static KxVynDgRecordOp &instance();

    /// False when the file can't be written.
    bool start(const QString &file, QString *problem);
    /// Writes the file. False when that fails.
    bool stop(QString *problem = nullptr);
    bool isRecording() const { return !m_file.isEmpty(); }

    /// Does all of it in the window in front. Empty, or the first fault: "element 12: setViewPort failed!"
    QString replay(const QString &file);

protected:
    bool eventFilter(QObject *target, QEvent *event) override;

private:
    KxVynDgRecordOp() = default;
    void recordLayerMouse(ZAV_MouseEvent kind, double x, double y, AbstractLayerControl *control) override;
    void commandBegins(const CommandCall &call) override;
    void commandEnded(const CommandCall &, HRESULT) override { }

    void listen(bool on);
    QDomElement append(const char *name);
    /// As far as time tells, a press now would be one.
    bool isThirdClick() const;
    QDomElement appendMouse(const QMouseEvent &event, const QString &view, const char *zoomName, IKViewportService *port);
    void _onMouseInput(KxView *view, const QMouseEvent &event);
    void recordRuler(KxVynRuler *ruler, const QMouseEvent &event);

    // Each answers a fault, or nothing.
    QString replayElement(const QDomElement &element);
    QString _replayMouse(const QDomElement &element);
    QString replayKey(const QDomElement &element);
    QString replayCommand(const QDomElement &element);
    QString findPoint(KxView *view, const QDomElement &element, QPoint *point);

    QDomDocument m_script;
    QDomElement m_mouse; ///< the last one, until its layer is known
    QString m_file;
    bool m_isReplaying = false;
    QPointF m_pressed, m_pressedThen; ///< where the button went down last, now and in the recording
    QElapsedTimer m_sinceDoubleClick;
    int m_time = 0; ///< milliseconds that the replayed input pretends to take
};
