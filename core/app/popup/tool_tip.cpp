/*
 * Builds the texts of tool tips and hands them to QToolTip. For a command, showForCommand looks up
 * its rich tip in KTips, or puts one together from name, shortcut and description, and adds the
 * reason from reasonOff before showText turns it all into markup. Texts from widgets and items go
 * through showPlainTipOf and showPlainText, which keep markup in them from being interpreted.
 */
#include "core/app/popup/tool_tip.h"

#include "core/app/application/application.h"
#include "core/app/command/legacy_command.h"
#include "core/app/style/skin.h"
#include "core/app/window/main_window.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "core/runtime/resource_file.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QJsonDocument>
#include <QJsonObject>
#include <QKeySequence>
#include <QTabBar>
#include <QTextDocument>
#include <QToolTip>

const KTip *KTips::getTip(const QString &key)
{
    if (!m_read) {
        // Set before the file is opened, so a missing or unreadable file is tried only once and
        // each key then gives null.
        m_read = true;
        QFile file(appResourceFile(QStringLiteral("res/tips.json")));
        const QJsonObject all = file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
        for (auto entry = all.begin(); entry != all.end(); ++entry) {
            const QJsonObject values = entry.value().toObject();
            const auto text = [&](const char *name) { return QCoreApplication::translate("tips", values.value(QLatin1String(name)).toString().toUtf8().constData()); };
            KTip &tip = m_tips[entry.key()];
            tip.m_title = text("title");
            tip.m_content = text("content");
            tip.m_link = text("link");
            tip.m_picture = values.value(QLatin1String("picture")).toString();
            tip.m_linkUrl = values.value(QLatin1String("url")).toString();
        }
    }
    const auto found = m_tips.constFind(key);
    // The pointer leads into the table; it stays valid because nothing is added after the first
    // call.
    return found == m_tips.constEnd() ? nullptr : &*found;
}

void KToolTip::showPlainText(const QPoint &position, const QString &text, QWidget *anchor, const QRect &area)
{
    // QToolTip renders whatever looks like rich text, so such a text is escaped first and its
    // brackets appear as typed.
    const bool isRisky = Qt::mightBeRichText(text);
    QToolTip::showText(position, isRisky ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text, anchor, area);
}

bool KToolTip::showPlainTipOf(QWidget *widget, const QHelpEvent &event)
{
    QString tip = widget->toolTip();
    // Items of a list get their event through the viewport, whose parent is the view. Where there
    // is no item, the tip is empty and the answer false.
    if (const auto *list = qobject_cast<QAbstractItemView *>(widget->parentWidget()); list && list->viewport() == widget)
        tip = list->indexAt(event.pos()).data(Qt::ToolTipRole).toString();
    else if (const auto *tabs = qobject_cast<QTabBar *>(widget))
        tip = tabs->tabToolTip(tabs->tabAt(event.pos()));
    if (!Qt::mightBeRichText(tip))
        return false;
    showPlainText(event.globalPos(), tip, widget);
    return true;
}

void KToolTip::showText(const QPoint &position, const QString &title, const QString &content, const QString &link, const QString &picture,
    const QString &, const QString &, QWidget *anchor, const QRect &area, const QString &, bool, const QVariantMap &, bool)
{
    const QString secondary = KAppSkin::instance()->colors().secondary.name();
    QString text = QStringLiteral("<p style='white-space:pre;margin:0'><b>%1</b></p>").arg(title.toHtmlEscaped());
    // Escaping comes before the line breaks are put in, or their markup would be escaped too. Both
    // values go into one arg call, so a %1 inside the content stays as it is.
    if (!content.isEmpty())
        text += QStringLiteral("<p style='margin:0;color:%1'>%2</p>").arg(secondary, content.toHtmlEscaped().replace(QLatin1Char('\n'), QLatin1String("<br/>")));
    if (!picture.isEmpty())
        text += QStringLiteral("<br/><img src='%1'/>").arg(picture.toHtmlEscaped());
    if (!link.isEmpty())
        text += QStringLiteral("<br/>%1").arg(link.toHtmlEscaped());
    QToolTip::showText(position, text, anchor, area);
}

QString KToolTip::reasonOff(KCommand *command)
{
    if (!command->isEnabled(KMultiControlBool::DocumentRights))
        return QCoreApplication::translate("CommandReasons", "The protection of this presentation forbids this.");
    // For an enabled command the window stays null, and with it the target, so there is no reason
    // to give.
    KxMainWindow *window = command->isEnabled() ? nullptr : command->mainWindow();
    const auto *binding = dynamic_cast<KLegacyBinding *>(command);
    const CommandInfo *item = binding && binding->item() ? binding->item() : commandInfo(command->commandName().toLatin1().constData());
    IActionTarget *target = window && item ? window->actionTarget() : nullptr;
    if (!target)
        return {};
    ZVALUE answer = 0;
    const GUID group = commandGroup(item->id);
    if (FAILED(target->Get(&group, stateCode(StateHint, item->id), nullptr, &answer)))
        return {};
    // The answer carries a string that belongs to the caller: it is copied, then freed.
    const BSTR reason = reinterpret_cast<BSTR>(answer);
    const QString text = bstrToQString(reason);
    SysFreeString(reason);
    return text;
}

bool KToolTip::showForCommand(KCommand *command, QWidget *anchor, const QPoint &position)
{
    const QString reason = reasonOff(command);
    // The line break goes in only between two non-empty parts.
    const auto withReason = [&reason](const QString &text) { return text.isEmpty() || reason.isEmpty() ? text + reason : text + QLatin1Char('\n') + reason; };
    if (const KTip *tip = command->customTip().isEmpty() ? nullptr : KApplication::tips()->getTip(command->customTip())) {
        showText(position, tip->tipTitle(), withReason(tip->tipContent()), tip->tipLink(), tip->tipPicUrl(), tip->tipPicPosition(), tip->tipLinkUrl(), anchor);
        return true;
    }
    QString title = command->getDrawText();
    // Of several shortcuts only the first is shown: Ctrl+Y;F4 gives Ctrl+Y.
    const QString keys = command->property("shortcut").toString().section(QLatin1Char(';'), 0, 0);
    if (!keys.isEmpty())
        title += QStringLiteral(" (%1)").arg(QKeySequence(keys).toString(QKeySequence::NativeText));
    if (title.isEmpty() && command->detail().isEmpty())
        return false;
    // Without a name the description becomes the title, and the content holds only the reason, so
    // nothing appears twice.
    showText(position, title.isEmpty() ? command->detail() : title, withReason(title.isEmpty() ? QString() : command->detail()), QString(), QString(),
        QString(), QString(), anchor);
    return true;
}
