/*
 * Keeps the list of people who may open a presentation and tells the rest of the program what the
 * present one may do. The list and the document's key, which is its open password, live in the
 * document's passwords object; each reader's lock gives out that key for his own password.
 * setReaders checks and rebuilds the list and decides whether a new key is needed.
 * DocumentPermission holds no list itself but reads the document's for each question, so a change
 * shows at once.
 */
#include "vyn/application/presentation/permission.h"

#include "core/base/com_object.h"
#include "core/markup/document_passwords.h"
#include "core/runtime/gpcrypt.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QStringList>

#include <algorithm>

using zbase::tv_stdptr;

bool hasOpenPassword(IPresentation *document)
{
    const auto passwords = passwordsOf(document);
    return passwords && !passwords->openPassword().isEmpty();
}

DocumentReaders readersOf(IPresentation *document)
{
    const auto passwords = passwordsOf(document);
    return passwords ? passwords->readers() : DocumentReaders();
}

uint32_t rightsOf(const DocumentReaders &readers)
{
    // A negative index means that nobody was recognised by a password. Whoever gives a new
    // presentation its first list is in that state and keeps full control while it stays open.
    return readers.present < 0 ? uint32_t(PermissionEntry::FullControl) : readers.all[readers.present].rights;
}

bool isLastDayOver(const DocumentReaders &readers)
{
    const QDate lastDay = readers.present < 0 ? QDate() : readers.all[readers.present].lastDay;
    // The last day itself still counts: with 5 March the file closes on 6 March. An invalid date
    // sets no limit.
    return lastDay.isValid() && lastDay < QDate::currentDate();
}

// Works on its own copy of the list and touches the document only when every check has passed, so
// a failure leaves key and readers as they were.
HRESULT setReaders(IPresentation *document, QVector<DocumentReader> readers, const QStringList &newPasswords)
{
    const auto passwords = passwordsOf(document);
    if (!passwords)
        return E_FAIL;
    // Comes before the check for full control, which an empty list could never pass.
    if (readers.isEmpty()) {
        passwords->setOpenPassword({});
        return S_OK;
    }
    // Full control with a last day doesn't count, as the list could not be changed after that day.
    const bool hasMaster = std::any_of(readers.begin(), readers.end(),
        [](const DocumentReader &reader) { return reader.rights & PermissionEntry::FullControl && !reader.lastDay.isValid(); });
    if (!hasMaster)
        return E_ACCESSDENIED;
    const DocumentReaders former = passwords->readers();
    int present = -1;
    QVector<QByteArray> kept; // locks whose password stays
    for (int i = 0; i < readers.size(); ++i) {
        // People are matched by lock, not by place: when Bob goes from Ann, Bob, Eve, Eve moves
        // from 2 to 1.
        if (former.present >= 0 && readers[i].lock == former.all[former.present].lock)
            present = i;
        // Places beyond the end of newPasswords read as empty, so an empty list keeps all
        // passwords.
        if (!newPasswords.value(i).isEmpty())
            continue;
        kept.append(readers[i].lock);
        // Names, rights and last days are the caller's to change; keys, marks and isSure are taken
        // from the document's list.
        const auto known = std::find_if(former.all.begin(), former.all.end(), [&](const DocumentReader &old) { return old.lock == readers[i].lock; });
        if (known != former.all.end()) {
            readers[i].publicKey = known->publicKey;
            readers[i].secretKey = known->secretKey;
            readers[i].marks = known->marks;
            readers[i].isSure = known->isSure;
        }
    }
    // A second pass, because a new password has to be tried against all the locks that stay, and
    // kept is complete only now.
    for (int i = 0; i < readers.size(); ++i) {
        const QString password = newPasswords.value(i);
        // Who opens the file is known by the password.
        const bool isTaken = !password.isEmpty()
            && (newPasswords.count(password) > 1
                || std::any_of(kept.begin(), kept.end(), [&](const QByteArray &lock) { return zrt::gpcrypt::VerifyPasswd(password, lock); }));
        if (isTaken || (password.isEmpty() && readers[i].lock.isEmpty()))
            return E_INVALIDARG;
        if (!password.isEmpty() && !setReaderPassword(&readers[i], password))
            return E_FAIL;
    }
    // Whoever is gone, or whose password others may know, still has the key.
    const bool isKeyKnown = std::any_of(former.all.begin(), former.all.end(), [&](const DocumentReader &old) { return !kept.contains(old.lock); });
    // A lock missing from kept calls for a new key: removing Eve does, changing only Bob's rights
    // doesn't. The new key must reach everybody who stays, hence isSure for each.
    if (isKeyKnown && !std::all_of(readers.begin(), readers.end(), [](const DocumentReader &reader) { return reader.isSure; }))
        return IoPasswordNeeded;
    // After the last change to names, rights and keys, so that the marks are made for the list as
    // it will be stored.
    markReaders(&readers);
    const QString key = former.isEmpty() || isKeyKnown ? newDocumentKey() : passwords->openPassword();
    if (key.isEmpty())
        return E_FAIL;
    passwords->setOpenPassword(key);
    passwords->setReaders({ readers, present });
    return S_OK;
}

namespace {

class DocumentPermission : public IKPermission, public IKPermissionInformation {
    Z_MAP_BEGIN(DocumentPermission)
    Z_ITEM(IKPermission)
    Z_ITEM(IKPermissionInformation)
    Z_MAP_END
public:
    virtual ~DocumentPermission() = default;

    // Anything but a KVPresentation leaves this null, and readers() then asks without a document.
    void Bind(IKApplication *, IUnknown *document) override { m_presentation = dynamic_cast<KVPresentation *>(document); }
    BOOL IsProtected() override { return !readers().isEmpty(); }
    uint32_t GetGrantedRights() override
    {
        return rightsOf(readers());
    }

    QString userName() override
    {
        const DocumentReaders all = readers();
        return all.present < 0 ? getCurrentUserName() : all.all[all.present].name;
    }
    /// Of somebody who can give more.
    QString requestAddress() override
    {
        for (const DocumentReader &reader : readers().all) {
            if (reader.rights & PermissionEntry::FullControl && reader.name.contains(QLatin1Char('@')))
                return reader.name;
        }
        return {};
    }
    QVector<PermissionEntry> entries() override
    {
        QVector<PermissionEntry> entries;
        // The date becomes the last moment of that day, in step with isLastDayOver, which lets the
        // whole day pass.
        for (const DocumentReader &reader : readers().all)
            entries.append({ reader.name, reader.rights, reader.lastDay.isValid() ? reader.lastDay.endOfDay() : QDateTime() });
        return entries;
    }
    bool isAuthor() override { return GetGrantedRights() & PermissionEntry::FullControl; }
    /// Whoever opens the file again is asked for a password, and so who it is.
    HRESULT changeUser(QWidget *) override { return S_OK; }

private:
    DocumentReaders readers() const { return readersOf(m_presentation ? m_presentation->coreDocument() : nullptr); }

    KVPresentation *m_presentation = nullptr;
};

}

HRESULT zav_CreatePermission(IKPermission **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = zbase::KComObject<DocumentPermission>::create();
    return S_OK;
}
