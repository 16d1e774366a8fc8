#include "core/app/dialog/text_dialogs.h"

#include "core/app/application/application.h"
#include "core/app/taskpane/format_items.h"

using zbase::tv_stdptr;

QList<tv_stdptr<IKTextRange>> textsToFormat(IUnknown *object)
{
    if (const auto range = zbase::queryInterface<IKTextRange>(object))
        return { range };
    if (const auto edited = KFormatItems::editedText(KxApplication::coreApplication()))
        return { edited };
    QList<tv_stdptr<IKTextRange>> texts;
    const KFormatItems selected = KFormatItems::ofSelection(KxApplication::coreApplication(), true);
    for (const KFormatItem &item : selected.list()) {
        if (const auto range = item.text())
            texts.append(range);
    }
    return texts;
}
