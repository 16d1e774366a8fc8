#pragma once
#include "core/base/temporary_files.h"
#include <QImage>
#include <QObject>

#include <functional>

class QProcess;

/// Paints the first slide of files that people look at before they open one. Another process reads them: whatever is in a file,
/// nobody waits for it.
class KAxVynPreviewServer : public QObject {
public:
    using QObject::QObject;
    ~KAxVynPreviewServer() override;

    /// Ends the work on the file before; an empty path does nothing else. `shown` isn't called for what can't be read.
    void openPreviewDocument(const QString &path, std::function<void(const QImage &)> shown);

private:
    void endPainter();

    TemporaryFolder m_folder;
    QProcess *m_painter = nullptr;
};
