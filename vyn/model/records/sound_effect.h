#pragma once
#include "core/base/byte_source.h"
#include "core/base/unknown.h"

struct IKActionSettingImpl;
struct IKDrawingDataMgr;
struct IKExObjAtom;

/// The sound of an action setting, out of those that the document holds.
struct IKSoundEffect : IUnknown {
    enum Type : int { NoSound = 0, StopsSound = 1, PlaysSound = 2 };

    /// Puts a file into the document, unless it is there under that name, and takes it. builtInId is that of a sound that
    /// comes with the program, else 0.
    virtual HRESULT ImportFile(const WCHAR *path, const WCHAR *name, int builtInId) = 0;
    /// E_INVALIDARG when the document has no sound of that name.
    virtual HRESULT SelectByName(const WCHAR *name) = 0;
    virtual HRESULT GetType(int *out) = 0;
    virtual HRESULT SetType(int type) = 0;
    // E_NOINTERFACE without a sound.
    virtual HRESULT GetSourcePath(BSTR *out) = 0;
    virtual HRESULT GetSoundName(BSTR *out) = 0;
    virtual HRESULT GetSound(IKExObjAtom **out) = 0;
    /// One that slides or effects of the document hold by themselves.
    virtual HRESULT TakeSound(const QString &name, const zbase::ByteSourcePtr &data) = 0;
};
Z_IID(IKSoundEffect, "BE6E3A85-C576-4463-816C-E2D69A82878A")

/// With one reference for the caller. The setting must outlive it.
IKSoundEffect *createSoundEffect(IKActionSettingImpl *setting, IKDrawingDataMgr *data);
