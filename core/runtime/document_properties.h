#pragma once
// What a document says about itself: named values that files and scripts read and write.
#include "core/base/ptr.h"
#include "core/base/variant.h"

struct IKApplication;

enum DocumentPropertiesKind : int { BuiltinProperties = 1, CustomProperties = 2, FurtherProperties = 4 };

/// Built-in properties by number; their names are the keys in the collections.
enum DocumentPropertyId : uint32_t {
    PropTitle = 0x102000C,
    PropRevision = 0x1020010, ///< counts the saves, as text
    PropAuthor = 0x1020013,
    PropLastAuthor = 0x1020014,
    PropCompany = 0x102001B,
    PropCreated = 0x102001D, ///< VT_DATE, local time, as all dates here
    PropSaved = 0x102001E,
    PropCharacters = 0x1020020,
    PropParagraphs = 0x1020026,
    PropSlides = 0x1020028,
    PropThumbnail = 0x1020038, ///< an IKLockedBuffer; in the third collection
    PropEditMinutes = 0x102003D,
    PropEditingSince = 0x1020043,
    // Numbers of our own, for what files hold beside these.
    PropSubject = 0x1020101,
    PropKeywords,
    PropComments,
    PropCategory,
    PropStatus,
    PropLanguage,
    PropVersion,
    PropIdentifier,
    PropPrinted,
    PropTemplate,
    PropManager,
    PropApplication,
    PropApplicationVersion,
    PropPresentationFormat,
    PropHyperlinkBase,
    PropWords,
    PropNotes,
    PropHiddenSlides,
    PropMediaClips,
};
/// The name of a built-in property, empty for unknown ids.
const char16_t *documentPropertyName(uint32_t id);

struct IKDocumentProperties : IUnknown {
    virtual int32_t GetCount() = 0;
    virtual HRESULT GetName(int32_t index, BSTR *name) = 0; ///< from 0; DISP_E_BADINDEX past the end
    virtual HRESULT GetValue(int32_t index, VARIANT *value) = 0;
    /// Names compare without regard to case; -1 when there is none.
    virtual int32_t Find(const WCHAR *name) = 0;
    virtual HRESULT SetValue(int32_t index, const VARIANT &value) = 0;
    /// Appends, or sets when the name is there already.
    virtual HRESULT Add(const WCHAR *name, const VARIANT &value) = 0;
    /// Built-in properties are emptied and stay.
    virtual HRESULT Remove(int32_t index) = 0;
    virtual void RemoveAll() = 0;
    /// Changes whenever a value does.
    virtual uint32_t GetChangeCount() = 0;

    /// Whether files get a small picture of the first slide.
    virtual BOOL SavesPreview() = 0;
    virtual void SetSavesPreview(BOOL on) = 0;
};
Z_IID(IKDocumentProperties, "3FC80A8B-B662-4258-AA75-C98E541B794B")

/// Built-in collections hold all their names from the start, without values.
HRESULT _zav_CreateDocumentproperties(
    IKApplication *application, IUnknown *parent, int kind, int, IKDocumentProperties **out);

// By number, for the built-in collection.
HRESULT setDocumentProperty(IKDocumentProperties *properties, uint32_t id, const VARIANT &value);
/// VT_EMPTY when there is none.
KVariant documentProperty(IKDocumentProperties *properties, uint32_t id);

/// A fresh id as text, for the custom property "ICV".
HRESULT _zav_CreateIntegrityCheckValueGuid(WCHAR *buffer, int kind); ///< 64 characters
