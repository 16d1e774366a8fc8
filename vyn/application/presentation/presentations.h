#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentations.h"
#include "vyn/application/presentation/opening/open.h"

#include <functional>
#include <memory>

class KPresentationOpening;
class KVApplication;
class KVPresentation;

/// The open presentations, in the order of their opening.
class KVPresentations : public KCoreObjectVector<vynoldapi::Presentations, IKPresentation> {
    Z_MAP_BEGIN(KVPresentations)
    Z_ITEM(vynoldapi::Presentations)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KVPresentations(KVApplication *application);
    ~KVPresentations();

    KVPresentation *presentationAt(uint32_t index); ///< from 0; null past the end
    /// No reference added; null when no open presentation has this file.
    KVPresentation *findByPath(const QString &path);
    KVPresentation *findByRealPath(const QString &path); ///< asks no disk
    /// Of the document; also when it was saved elsewhere since.
    KVPresentation *findByIdentity(const QString &identity);
    /// "Presentation1" and so on; numbers are never given twice.
    QString nextDefaultName();
    /// The untouched blank document of the start makes room for the one that was opened.
    void closeReplaceableBlank();
    /// Opens a file for the user or a script, and tells listeners. S_FALSE when one of them took it over.
    HRESULT openFile(const QString &path, VynOpenArgs args, KVPresentation **out);
    /// From a stream, a storage or memory; args tell its name.
    HRESULT openMedium(const tagFILTERMEDIUM *medium, VynOpenArgs args, KVPresentation **out);
    /// The same for a user, who works on while the file is read. `then` gets the document, or null.
    void startOpening(const QString &path, VynOpenArgs args, std::function<void(KVPresentation *)> then = {});
    /// Once no file is on its way any more; at once when none is.
    void afterOpening(std::function<void()> then);
    /// For whoever needs the documents now: waits for all of them.
    void waitForOpenings();

    MEMBERS_OF_Presentations

private:
    HRESULT openTold(const QString &path, VynOpenArgs &args, KVPresentation **out);
    void endOpening(KPresentationOpening *opening, const std::function<void(KVPresentation *)> &then);

    KVApplication *const m_owner;
    std::vector<std::unique_ptr<KPresentationOpening>> m_openings;
    std::vector<std::function<void()>> m_afterOpening;
    int m_lastNumber = 0;
};
