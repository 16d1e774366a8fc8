// The language of the program, and what it notes about its use.
#include "core/app/widgets/widgets.h"
#include "core/runtime/dirs.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "core/runtime/usage_file.h"
#include "vyn/application/gate/gate.h"
#include "vyn/ui/dialogs/options/options_page.h"

#include <QCheckBox>
#include <QDir>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QUrl>

namespace {

// Adds its box with addCheck() instead of a table row, because the state lives in infocollect and
// not in the settings. The base load() and apply() would find no rows here, so both are replaced.
class FeedbackOptions final : public OptionsPage {
public:
    FeedbackOptions()
    {
        addGroup(tr("Feedback"), "groupBox_8");
        m_notes = addCheck("chkPrivacyBool", tr("&Note which commands I use and what fails"));
        auto *explained = new QLabel(tr("Nothing is sent, unless Services names an address for usage notes. You can add these notes when you report a problem. They begin at the next start of the program, and are deleted when you switch this off."));
        explained->setWordWrap(true);
        group()->addWidget(explained);
        m_show = new QPushButton(tr("&Show Notes"));
        group()->addWidget(m_show, 0, Qt::AlignLeft);
        connect(m_show, &QPushButton::clicked, this, [] { Gate::openOwn(QUrl::fromLocalFile(usageFile())); });
    }
    void load() override
    {
        m_notes->setChecked(zrt::infocollect::isEnabled());
        // Looked up when the page loads; the button doesn't follow a file that appears or goes
        // later.
        m_show->setEnabled(QFile::exists(usageFile()));
    }
    void apply() override { zrt::infocollect::setEnabled(m_notes->isChecked()); }

private:
    QCheckBox *m_notes;
    QPushButton *m_show;
};

class LanguageOptions final : public OptionsPage {
public:
    LanguageOptions()
    {
        addGroup(tr("Language"), "groupBox");
        m_language = new KComboBoxEx;
        m_language->setObjectName(QStringLiteral("btnChooseLangauge"));
        // This entry carries no data, so apply() stores an empty string for it.
        m_language->addItem(tr("As the system"));
        const QDir languages(zrt::dirs::resources() + QLatin1String("/mui"));
        for (const QString &name : languages.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
            const QLocale locale(name);
            // Others bring only their formats of dates. Both scripts of Chinese share their texts.
            const bool hasTexts = languages.exists(name + QLatin1String("/texts.txt"));
            // A folder de_DE without texts.txt is passed over, while en_GB or zh_TW stays in the
            // list without one.
            if (!hasTexts && locale.language() != QLocale::English && locale.language() != QLocale::Chinese)
                continue;
            // The folder name goes along as data; it is what gets stored and what load() searches
            // for, while the visible text is free to change.
            m_language->addItem(QStringLiteral("%1 (%2)").arg(locale.nativeLanguageName(), locale.nativeCountryName()), name);
        }
        auto *form = new QFormLayout;
        form->addRow(tr("Choose Display and Help Languages"), m_language);
        group()->addLayout(form);
        group()->addWidget(new QLabel(tr("Dates, fonts and texts follow it at the next start of the program.")));
    }
    // For a stored language whose folder is gone findData() gives -1, and qMax() makes that 0, the
    // entry for the system. The next apply() then stores that choice.
    void load() override { m_language->setCurrentIndex(qMax(0, m_language->findData(KCommonSettings().value(Key)))); }
    void apply() override { KCommonSettings().setValue(Key, m_language->currentData().toString()); }

private:
    const QString Key = QStringLiteral("UILanguage");
    KComboBoxEx *m_language;
};

}

OptionsPage *makeFeedbackOptions(KVPresentation *)
{
    return new FeedbackOptions;
}

OptionsPage *makeLanguageOptions(KVPresentation *)
{
    return new LanguageOptions;
}
