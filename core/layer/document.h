#pragma once
#include "core/base/core_object.h"

class AbstractRootModel;
struct IKTextTransactionTool;
struct IKWindow;

/// Any document, as the core sees it.
struct IKDocument : IKCoreObject {
    /// A service of the document by its interface id, with a reference.
    virtual HRESULT GetDocumentService(const GUID &id, void **out) = 0;
    /// The folder.
    virtual HRESULT GetPath(BSTR *out) = 0;
    /// The file name.
    virtual HRESULT GetName(BSTR *out) = 0;
    /// No reference; never null once the document is set up.
    virtual IKTextTransactionTool *GetTextTransactionTool() = 0;
    virtual BOOL IsModified() = 0;
    virtual IKWindow *GetActiveDocumentWindow() = 0;
    virtual IKCoreObjects *GetDocumentWindows() = 0;
    virtual AbstractRootModel *GetDocumentLayer() = 0;

    /// A service by the type of its interface; null when there is none.
    template <class I>
    zbase::tv_stdptr<I> service()
    {
        zbase::tv_stdptr<I> answer;
        GetDocumentService(iidOf<I>(), answer.putVoid());
        return answer;
    }
};
Z_IID(IKDocument, "62EFEBDA-BED0-405D-A60F-B26F167A1748")

/// What the user may do with a document. Each answers 1 or 0.
struct IKDocumentProtection : IUnknown {
    virtual int IsReadOnly() = 0;
    virtual int IsLocked() = 0;
    virtual int IsProtected() = 0;
    virtual int IsEditRestricted() = 0;
    virtual int IsSaveRestricted() = 0;
    virtual int IsRestricted2() = 0;
    virtual int IsRestricted1() = 0;
    virtual int IsRestricted5() = 0;
    virtual int IsExportRestricted() = 0;
    virtual int IsReadOnly2() = 0;
    virtual int IsSaveDisabled() = 0;
    virtual int IsSaveAsDisabled() = 0;
    virtual int IsNeverRestricted() = 0;
    virtual int IsEditDisabled() = 0;
};
Z_IID(IKDocumentProtection, "8020A55F-2649-46BD-B636-D98FDFA58DF0")

struct IKPresDocumentProtection : IKDocumentProtection { };
Z_IID(IKPresDocumentProtection, "2D105335-E202-4C45-854F-7B6AB976C14A")
