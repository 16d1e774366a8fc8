#pragma once
#include "core/markup/document_readers.h"
#include "core/runtime/services.h"
#include "vyn/application/services/permission_information.h"

struct IPresentation;

/// What those who work with a presentation may do with it, by the list of its readers; all of it where there is none.
/// It answers IKPermissionInformation, too.
HRESULT zav_CreatePermission(IKPermission **out);

/// Whether its next file wants a password.
bool hasOpenPassword(IPresentation *document);
DocumentReaders readersOf(IPresentation *document);
/// Of the one whose password opened it, as in PermissionEntry. Nobody loses his work because midnight comes while it is open.
uint32_t rightsOf(const DocumentReaders &readers);
/// He can't open it any more.
bool isLastDayOver(const DocumentReaders &readers);
/// Passwords: one for each, empty for those that stay. Without readers everybody can open the file again.
/// Who is removed can't open what is saved from now on.
/// E_ACCESSDENIED: nobody would have full control for ever. E_INVALIDARG: somebody would have no password, or another one's.
/// IoPasswordNeeded: somebody goes, and who stays and isn't sure needs a new one (see markReaders).
HRESULT setReaders(IPresentation *document, QVector<DocumentReader> readers, const QStringList &newPasswords);
