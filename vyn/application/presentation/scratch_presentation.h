#pragma once
#include "core/base/ptr.h"

class KPresentation;
class KVPresentation;
class QString;

/// A presentation that exists to take something out of it. It gets no window, no lock and no place among the open ones.
class OpenFreePresentationFileHelper {
public:
    OpenFreePresentationFileHelper();
    OpenFreePresentationFileHelper(const OpenFreePresentationFileHelper &) = delete;
    ~OpenFreePresentationFileHelper();

    /// A presentation or template file. The user is asked for its password on behalf of the receiver; without
    /// one nobody is asked or told of damage. What it gets leads to the same files, wherever it lies.
    /// E_ACCESSDENIED: its reader may copy nothing.
    HRESULT read(const QString &path, KVPresentation *receiver);
    /// The same for a file that people just chose: the window paints on and tells what it waits for. No undo step may be open.
    /// IoStoppedByUser: they gave up.
    HRESULT readChosen(const QString &path, KVPresentation *receiver);
    /// What new presentations begin with.
    HRESULT makeBlank();

    KPresentation *document() const { return m_document.get(); }
    /// Outlines and web pages take the standard one.
    bool hasOwnDesign() const;

private:
    HRESULT read(const QString &path, KVPresentation *receiver, bool paintsOn);

    zbase::tv_stdptr<KPresentation> m_document;
    uint32_t m_filter = 0; ///< that read it
};

/// Those of notes and handouts: a file need not bring them, but whatever we save has them.
HRESULT ensurePageMasters(KPresentation *model);

/// A new presentation with its first slide, as a file in the format of its name.
bool writeBlankPresentation(const QString &path);
