#pragma once
#include "core/base/ptr.h"
#include "core/markup/document_passwords.h"
#include "vyn/application/presentation/file_lock.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/filters/io_scheduler.h"

#include <memory>
#include <optional>
#include <vector>

/// Saves an open presentation. One file is written at a time.
class KPresentationSaving {
public:
    explicit KPresentationSaving(KVPresentation *presentation);
    ~KPresentationSaving();

    /// At once, without events: for scripts, and for whoever needs the file now. Tells in `request` what came of it.
    HRESULT save(KSaveRequest &request);
    /// People go on working while the file is written, and hear of failures. What they do meanwhile isn't in it.
    /// S_OK: it has begun, or begins after the one that runs.
    HRESULT start(KSaveRequest &request);
    /// For a user who has to know the end: how the running one ended, S_OK when there is none.
    HRESULT wait();
    /// The same without events, and without a next one.
    void settle();
    /// Something is about to change.
    void beforeChange();

    /// Work that ends in a change which belongs to the last one, such as the new picture of an object.
    class Expected {
    public:
        Expected(KPresentationSaving *saving, KIOScheduler *work);
        ~Expected();
        Expected(const Expected &) = delete;

    private:
        KPresentationSaving *const m_saving;
        KIOScheduler *const m_work;
    };
    /// For whoever hands the presentation on for people, or closes it: they wait for what is expected, and can stop it.
    void takeExpected();
    /// Where a file is being written to; empty when none is.
    QString target() const;
    /// S_OK when nobody else works with that file, and this presentation may change it.
    HRESULT mayWrite(const QString &path) const;
    /// The same for people, who are told why not.
    bool maySaveTo(const QString &path) const;
    /// The file that holds the presentation, or else the one that it was read from; empty: none.
    QString source() const;

    FormerLinks formerLinks;
    QString origin; ///< the file that it was read from, where it must not be saved to; empty: none
    QString strangePassword; ///< that its file came with: earlier versions are locked with people's new one only, as others may have put theirs in that place
    zbase::tv_stdptr<IKDocumentPasswords> passwordsAround; ///< of the presentation in which it was opened, which may be closed by now
    QDateTime openedAt; ///< versions from before may be of another file of that name, where files of others arrive
    QByteArray unknownPassword; ///< the hash of the one to modify the file, when people were asked and couldn't tell it
    bool areLossesAccepted = false; ///< the user knows what the file's format can't hold
    bool areFontsSettled = false; ///< he was asked whether strange fonts go along

private:
    struct Job;
    std::optional<HRESULT> tellBefore(KSaveRequest &request, const QString &path);
    /// In a format that can't be opened again, which leaves the document as it is. Nothing for all others.
    std::optional<HRESULT> exportInstead(KSaveRequest &request);
    /// beside: what takes long is left to the worker.
    HRESULT begin(KSaveRequest &request, bool beside);
    HRESULT finish(HRESULT written);
    HRESULT fail(HRESULT why, const KSaveRequest &request, const QString &path);
    void tellFailure(HRESULT why, const QString &path) const;
    /// S_OK when the file may be replaced as `target` saw it last. Where others had a hand in it, people decide.
    HRESULT agreeOn(KnownFile &target, const KSaveRequest &request);
    KnownFile &targetOf(Job &job) const;
    HRESULT replaceWorkOfOthers(const QString &path);
    HRESULT writeAnew(const QString &path);
    HRESULT leaveOut(const QStringList &media, bool isQuiet);

    KVPresentation *const m_presentation;
    std::shared_ptr<Job> m_job; ///< the writer has it, too
    std::optional<KSaveRequest> m_next;
    HRESULT m_result = S_OK; ///< of the last one
    std::vector<KIOScheduler *> m_expected;
    QStringList m_leftOut; ///< what people agreed to save without
    KIOScheduler m_work; ///< ends before what it works with
};
