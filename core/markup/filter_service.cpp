/*
 * Has a format module read a file in one go, and carries messages between readers and whoever
 * opened the file. Damage and shortening go to the notifier first and to zrt::reportProblem when
 * it doesn't take them. Without a notifier, wantsAll() means no.
 */
#include "core/markup/filter_service.h"

#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "core/markup/content_events.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"

#include <QCoreApplication>

HRESULT readDocument(const QString &name, tagFILTERMEDIUM *medium, IUnknown *document, IKFilterEventNotify *notifier)
{
    KModule module(name);
    auto *prepare = module.load() ? module.resolve<FilterPrepare>("filterpluginImportPrepare") : nullptr;
    // Declared after `module`, so it is destroyed before it.
    zbase::tv_stdptr<IKPrepared> prepared;
    const HRESULT result = prepare ? prepare(0, notifier, medium, nullptr, prepared.put()) : E_FAIL;
    // Other success codes than S_OK also skip fill(), as they promise no prepared file.
    return result == S_OK ? prepared->fill(document, notifier) : result;
}

QString cutOffText()
{
    return QCoreApplication::translate("zav_markup", "The end of the file is missing.");
}

void tellDamage(const QStringList &lines, const QString &fileName, IKFilterEventNotify *notifier)
{
    if (lines.isEmpty())
        return;
    const QString head = QCoreApplication::translate("zav_markup", "“%1” is damaged. You see what could be read.");
    KVariant text((fileName.isEmpty() ? lines : QStringList(withNames(head, { fileName })) + lines).join(QLatin1Char('\n')));
    // Any success code counts as told, so people don't hear it twice.
    if (!notifier || FAILED(notifier->onEvent(IKFilterEventNotify::Damage, 0, &text)))
        zrt::reportProblem(text.toQString());
}

void tellShortened(const QString &fileName, IKFilterEventNotify *notifier)
{
    const bool isTold = notifier && SUCCEEDED(notifier->onEvent(IKFilterEventNotify::Shortened, 0, nullptr));
    if (!isTold && !fileName.isEmpty())
        zrt::reportProblem(withNames(QCoreApplication::translate("zav_markup", "“%1” holds so much that you see only a part of it."), { fileName }));
}

bool wantsAll(IKFilterEventNotify *notifier)
{
    KVariant answer;
    // An answer left untouched isn't VT_BOOL and counts as no.
    return notifier && notifier->onEvent(IKFilterEventNotify::WantsAll, 0, &answer) == S_OK && answer.vt == VT_BOOL && answer.boolVal;
}
