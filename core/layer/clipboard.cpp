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

void Clipboard::clear()
{
    QGuiApplication::clipboard()->clear();
}

ClipboardManager *ClipboardManager::Instance()
{
    static ClipboardManager manager;
    return &manager;
}

}

QString clipboardMimeType(const QString &formatName)
{
    return QStringLiteral("application/x-vyn;name=\"%1\"").arg(formatName);
}

