#pragma once
#include "core/base/unknown.h"

struct IKDocument;

/// What people may want to do with a document.
enum DocumentRight {
    RightEdit,
    RightCopy,
    RightSave,
    RightSaveAs,
    RightPrint,
    RightExport,
    RightRunMacros,
    RightCopyInside, ///< copies that may not leave the document: whoever changes it may move things around
};

/// Yes without a document, and where nobody protects it.
bool mayDo(IKDocument *document, DocumentRight right);

/// Asks whatever component protects a document; listeners of this object answer. Null pointers are allowed.
/// Without an answer all is granted, except for FireC14.
struct IKAdvRightEventFire : IUnknown {
    virtual HRESULT FireC0E(int *allowed) = 0; ///< copying
    virtual HRESULT FireC0F(int *allowed) = 0;
    virtual HRESULT FireC10(int *allowed) = 0; ///< saving under another name
    virtual HRESULT FireC11(int *allowed) = 0; ///< editing
    virtual HRESULT FireC12(int *allowed) = 0;
    virtual HRESULT FireC13(int *allowed) = 0; ///< printing; -1 without an answer
    virtual HRESULT FireC14(int first, int second, int *answer) = 0;
    virtual HRESULT FireC15(int first, int second) = 0;
    virtual HRESULT FireC16(int *allowed) = 0;
    virtual HRESULT FireC17(int argument) = 0;
};
Z_IID(IKAdvRightEventFire, "C3ACCFD4-7FAC-41F1-8778-99E53C75E916")
