/*
 * Reads and writes the system clipboard through Qt, and unwraps format names that arrive quoted.
 */
#include "core/layer/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QStringList>

namespace zav_io {

const QMimeData *Clipboard::getData(int, int) const
{
    const QClipboard *clipboard = QGuiApplication::clipboard();
    return clipboard ? clipboard->mimeData() : nullptr;
}

void Clipboard::setData(QMimeData *data)
{
    QGuiApplication::clipboard()->setMimeData(data);
}

ClipboardManager *ClipboardManager::Instance()
{
    static ClipboardManager manager;
    return &manager;
}

}

QString clipboardFormatName(const QString &offered)
{
    // The second is how earlier versions of this program wrote them.
    for (const char *before : { "value=", "x-vyn;name=" }) {
        const int at = offered.indexOf(QLatin1String(before), 0, Qt::CaseInsensitive);
        // The 1 added skips the opening quote and chopped drops the closing one: value="Abc" gives
        // Abc. Names without either marker come back unchanged.
        if (at >= 0)
            return offered.mid(at + int(strlen(before)) + 1).chopped(1);
    }
    return offered;
}
