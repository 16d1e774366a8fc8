// Which services of the web people use, and what is sent there.
#include "core/runtime/downloads.h"
#include "vyn/ui/dialogs/options/options_page.h"

#include <QCoreApplication>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

namespace {

// The fields come from the table of KDomainMgr, so a service added there gets its row here without
// a change to this page.
class ServicesOptions final : public OptionsPage {
public:
    ServicesOptions()
    {
        addGroup(tr("Addresses of web services"));
        auto *form = new QFormLayout;
        for (const KDomainMgr::Service &service : KDomainMgr::services()) {
            auto *address = new QLineEdit;
            auto *sends = new QLabel(QCoreApplication::translate("Services", service.sends));
            // With a service named "maps" the field is called "service_maps".
            address->setObjectName(QLatin1String("service_") + QLatin1String(service.name));
            address->setPlaceholderText(QStringLiteral("https://"));
            sends->setWordWrap(true);
            form->addRow(QCoreApplication::translate("Services", service.title), address);
            form->addRow(QString(), sends);
            // Position i here must stay position i in services(), because load() and apply() find
            // the name of a service by it.
            m_addresses.append(address);
        }
        group()->addLayout(form);
        group()->addWidget(new QLabel(tr("What has no address here is not offered, and nothing is sent.")));
    }
    void load() override
    {
        for (int i = 0; i < m_addresses.size(); ++i) {
            m_addresses[i]->setText(KDomainMgr::getInstance()->getDomainUrl(nameOf(i)));
            // A fixed address is shown but can't be edited. The state is set at each load,
            // together with the text.
            m_addresses[i]->setEnabled(!KDomainMgr::getInstance()->isFixed(nameOf(i)));
        }
    }
    void apply() override
    {
        for (int i = 0; i < m_addresses.size(); ++i)
            KDomainMgr::getInstance()->setDomainUrl(nameOf(i), m_addresses[i]->text());
    }

private:
    // The index must come from m_addresses, which has one field for each service; there is no
    // check of the range here.
    static QLatin1String nameOf(int i) { return QLatin1String(KDomainMgr::services()[size_t(i)].name); }

    QVector<QLineEdit *> m_addresses; ///< in the order of the services
};

}

OptionsPage *makeServicesOptions(KVPresentation *)
{
    return new ServicesOptions;
}
