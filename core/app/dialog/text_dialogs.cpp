/*
 * Picks the text that a dialog works on: the object's own text range comes before the selection,
 * and without an application the target is default-constructed.
 */
#include "core/app/dialog/text_dialogs.h"

#include "core/app/application/application.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"

TextTarget textsToFormat(IUnknown *object, bool forChange)
{
    if (const auto range = zbase::queryInterface<IKTextRange>(object))
        return TextTarget(range.get());
    IKApplication *application = KxApplication::coreApplication();
    return application ? selectedTexts(application->activeView(), forChange) : TextTarget();
}
