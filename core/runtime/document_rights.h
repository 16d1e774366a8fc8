/*
 * Answers questions about document rights with constants. The free functions and static members
 * need no setup and don't look at their arguments, so null pointers do no harm.
 * KSecurityDocumentModule is the one object to fetch, through getInstance, and the three scope
 * types at the end do nothing when made or destroyed.
 */
#pragma once
// Questions about rights to a document. No scheme of protection exists here, so whatever asks "may I?" hears yes,
// and whatever asks "is it protected?" hears no. Mind the sense of each.
#include "core/base/types.h"

// Only pointers and references to these are used, so declarations suffice and whoever includes
// this isn't tied to their headers.
struct IKApplication;
struct IKDocument;
struct IUnknown;
class QMimeData;
class QByteArray;

// ---- May it be done? Yes. ----
enum DocPermission : int { PermissionCopy = 4, PermissionPrint = 8, PermissionExport = 0x10 };
// The permission isn't read: PermissionCopy | PermissionPrint, which is 12, gets the same yes as
// either alone.
inline bool CheckDocPermission(IKDocument *, int /*DocPermission*/, bool = false) { return true; }
inline bool IsSecurityDocCopyable(IKDocument *) { return true; }
template <class... More>
bool FireDocSaveAsEnable(IUnknown *, More...) { return true; }
template <class... More>
bool FireDocPrintEnable(IUnknown *, More...) { return true; }
inline bool IsForceNonSecuritySave(IKApplication *) { return true; }

// ---- Is it forbidden, or protected? No. ----
inline bool FireForbidSecdocSaveAsNormalDoc(IKDocument *, bool = false) { return false; }
inline bool IsForbidSecdocSaveAsNormalDoc() { return false; }
inline bool IsSecurityDocument(IKDocument *) { return false; }
inline bool IsSecurityDocReadOnly(IKDocument *) { return false; }
inline bool IsExportOutwardDocument(IKDocument *) { return false; }
// A template, so a pointer to any type fits; a bare nullptr doesn't, as Medium can't be deduced
// from it.
template <class Medium>
bool _zav_IsSecurityDocument(const Medium *) { return false; }
inline bool _zav_IsSecurityDocFile(const WCHAR *) { return false; }
template <class Medium>
bool _zav_IsTessalTemplate(const Medium *) { return false; }

// ---- Is a scheme switched on? No. ----
inline bool IsEnableCopySecurity() { return false; }
inline bool IsNeedBeEncrypted(IKDocument *) { return false; }
inline bool IsNeedBeDecrypted(const QMimeData *) { return false; }
// No means that nothing was encrypted: the data and the byte array are as they came.
inline bool TryToEncrypt(IKDocument *, QMimeData *, QByteArray &) { return false; }
inline bool IsPersonalDocSecurityEnable() { return false; }
inline bool IsEnterpriseDocSecurityEnable() { return false; }
inline bool IsDocSecurityEnable() { return false; }
inline bool IsDocPermissionEnable() { return false; }
inline bool IsSaveSecurityDocAsDefFormat() { return false; }
inline bool IsNeedDrawPlainWatermark(IKDocument * = nullptr) { return false; }
inline bool IsForceSaveToSecurityDoc(IKDocument *, bool) { return false; }
inline bool IsAllowForceSaveCloudDocumentToSecurityDoc(IKDocument *) { return false; }

struct KMBUtils {
    template <class... Arguments>
    static bool FireDocOperationEnable(Arguments...) { return true; }
    static bool IsMBVersion() { return false; }
    static bool IsSecurityMBDoc(IKDocument *) { return false; }
};
struct KxSecurityMBImpl {
    static void *GetMBData(IKDocument *) { return nullptr; }
};

class KSecurityDocumentModule {
public:
    struct Utils {
        bool isSecurityDocument(IKDocument *) const { return false; }
    };
    static KSecurityDocumentModule *getInstance(); ///< never null
    // Points into the module, so callers must not delete it.
    Utils *getSecurityUtilsInterface() { return &m_utils; } ///< never null
    // Null, unlike the one above, so callers have to test it.
    void *getSecuritySyWatermarkInterface(bool) { return nullptr; }

private:
    Utils m_utils;
};

// Scopes of the protection schemes: without effect.
struct KDocRightEventFireSwitcher {
    // A constructor and destructor written out keep compilers from calling a scope variable
    // unused.
    explicit KDocRightEventFireSwitcher(IKDocument *) { }
    ~KDocRightEventFireSwitcher() { }
};
struct KSecurityEventHelper {
    template <class... Arguments>
    explicit KSecurityEventHelper(Arguments...) { }
    ~KSecurityEventHelper() { }
};
struct KMemoryEventHelper {
    template <class... Arguments>
    explicit KMemoryEventHelper(Arguments...) { }
    ~KMemoryEventHelper() { }
};
