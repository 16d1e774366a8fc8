/*
 * Gives scripts the addresses of online services, the state of the account, and a list of readers
 * to put on a presentation. The first two hold no data and pass each call on to a shared instance.
 * The permission template gathers readers in memory through Add, and a document changes only when
 * Apply is called.
 */
#include "vyn/automation/services/online_services.h"

#include "core/base/strings.h"
#include "core/runtime/downloads.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/services/account.h"
#include "vyn/automation/services/service_table.h"
#include "vyn/automation/services/value_list.h"
#include "vyn/model/document/presentation.h"

using zacctoutsdk::KAccountSdkProxy;

namespace {

class CloudService : public KCoreObject<vynoldapi::CloudService> {
    Z_MAP_BEGIN(CloudService)
    Z_ITEM(vynoldapi::CloudService)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Names(VARIANT *result) override
    {
        // The names listed here are the ones to pass to Address.
        QStringList names;
        for (const KDomainMgr::Service &service : KDomainMgr::services())
            names.append(QLatin1String(service.name));
        return listOf(names, result);
    }
    HRESULT Address(BSTR name, BSTR *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = bstrFrom(KDomainMgr::getInstance()->getDomainUrl(bstrToQString(name)));
        return S_OK;
    }
};

class Account : public KCoreObject<vynoldapi::Account> {
    Z_MAP_BEGIN(Account)
    Z_ITEM(vynoldapi::Account)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_IsSignedIn(VARIANT_BOOL *result) override
    {
        // Having no account instance counts as signed out, not as an error.
        const KAccountSdkProxy *account = KAccountSdkProxy::instance();
        return result ? (*result = account && account->isLoggedIn() ? VARIANT_TRUE : VARIANT_FALSE, S_OK) : E_INVALIDARG;
    }
    HRESULT SignIn() override
    {
        KAccountSdkProxy *account = KAccountSdkProxy::instance();
        // S_OK says that login was called, not how it ended; get_IsSignedIn tells that.
        return account ? (account->login(), S_OK) : E_FAIL;
    }
};

class PermissionTemplate : public KCoreObject<vynoldapi::PermissionTemplate> {
    Z_MAP_BEGIN(PermissionTemplate)
    Z_ITEM(vynoldapi::PermissionTemplate)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Count(int32_t *result) override { return result ? (*result = m_readers.size(), S_OK) : E_INVALIDARG; }
    HRESULT Add(BSTR name, BSTR password, int32_t rights) override
    {
        // The name is trimmed before it is tested and compared, so blanks alone count as empty and
        // "Ann " is the same reader as "Ann".
        const DocumentReader reader { bstrToQString(name).trimmed(), uint32_t(rights) };
        const auto hasName = [&reader](const DocumentReader &other) { return other.name == reader.name; };
        constexpr int32_t All = 0xFF;
        // Rights go from 1 to 255. A null password has length 0 and is refused like an empty one.
        // Names differ by case, so "ann" may stand beside "Ann".
        if (reader.name.isEmpty() || !SysStringLen(password) || rights < 1 || rights > All || std::any_of(m_readers.begin(), m_readers.end(), hasName))
            return E_INVALIDARG;
        m_readers.append(reader);
        m_passwords.append(bstrToQString(password));
        return S_OK;
    }
    HRESULT Clear() override
    {
        m_readers.clear();
        m_passwords.clear();
        return S_OK;
    }
    HRESULT Apply(vynoldapi::_Presentation *target) override
    {
        // Gives null for any other implementation of the interface, which then ends in
        // E_INVALIDARG.
        auto *presentation = dynamic_cast<KVPresentation *>(target);
        KPresentation *document = presentation ? presentation->coreDocument() : nullptr;
        if (!document)
            return E_INVALIDARG;
        // Asks for the rights under the document's present readers, so it has to come before
        // setReaders replaces them.
        if (!(rightsOf(readersOf(document)) & PermissionEntry::FullControl))
            return E_ACCESSDENIED;
        const HRESULT hr = setReaders(document, m_readers, m_passwords);
        // Only a change that went through marks the presentation as unsaved. The lists stay
        // filled, so the template can be applied to another presentation.
        if (SUCCEEDED(hr))
            presentation->setSaved(false);
        return hr;
    }

private:
    QVector<DocumentReader> m_readers;
    // Runs parallel to m_readers: the password at a place belongs to the reader at the same place,
    // so add and clear both together.
    QStringList m_passwords;
};

}

IKCoreObject *createCloudService(IKCoreObject *parent)
{
    return makeService<CloudService>(parent);
}

IKCoreObject *createAccount(IKCoreObject *parent)
{
    return makeService<Account>(parent);
}

IKCoreObject *createPermissionTemplate(IKCoreObject *parent)
{
    return makeService<PermissionTemplate>(parent);
}
