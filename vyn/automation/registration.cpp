#include "vyn/automation/registration.h"

#include "vyn/application/script_objects.h"
#include "vyn/automation/presentation/script_application.h"
#include "vyn/automation/presentation/script_document_window.h"
#include "vyn/automation/presentation/script_presentation.h"
#include "vyn/automation/presentation/script_selection.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"

template <class Base, class Class> static Base *make()
{
    return zbase::KComObject<Class>::create();
}

static HRESULT dropOntoPage(
    const QMimeData *data, VynShapeTree *page, const QPointF &middle, ShapeList *added, IKShapeRange **range)
{
    const HRESULT hr = pasteOntoPage(data, page, {}, added);
    if (FAILED(hr))
        return hr;
    moveTo(*added, middle);
    *range = rangeOf(*added).detach();
    return hr;
}

void registerScriptObjects()
{
    scriptObjects() = { make<KVApplication, ScriptApplication>, make<KVPresentation, ScriptPresentation>,
        make<KVDocumentWindow, ScriptDocumentWindow>, make<KVSelection, ScriptSelection>, dropOntoPage };
}
