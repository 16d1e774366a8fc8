/*
 * Answers E_NOTIMPL for OLE formats after a note through Z_NOT_WRITTEN and leaves the caller's
 * pointer untouched.
 */
#include "vyn/automation/shapes/related_objects.h"

#include "core/runtime/log.h"

// Takes the place of a function body, braces included, so no semicolon follows it.
#define NOT_WRITTEN_YET                                                                                                \
    {                                                                                                                  \
        Z_NOT_WRITTEN();                                                                                               \
        return E_NOTIMPL;                                                                                              \
    }

HRESULT createOleFormat(IKCoreObject *, drawing::AbstractShape *, oldapi::ZavOLEFormat **) NOT_WRITTEN_YET
