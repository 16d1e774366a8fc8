/*
 * Builds the frame that option pages share: groups stacked from the top, and check boxes tied to
 * settings by table rows. A page adds its groups and rows first; load() then copies the settings
 * into the boxes, and apply() writes them back.
 */
#include "vyn/ui/dialogs/options/options_page.h"

#include "core/app/style/style.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QVBoxLayout>

OptionsPage::OptionsPage()
    : m_page(new QVBoxLayout(this))
{
    m_page->setSpacing(px(16));
    m_page->addStretch();
}

QVBoxLayout *OptionsPage::addGroup(const QString &title, const char *name)
{
    auto *box = new QGroupBox(title, this);
    box->setObjectName(QLatin1String(name));
    // The stretch stays last, which keeps the groups at the top.
    m_page->insertWidget(m_page->count() - 1, box);
    return m_group = new QVBoxLayout(box);
}

QCheckBox *OptionsPage::addCheck(const char *name, const QString &text)
{
    // Needs a group: m_group is null until addGroup() has run.
    auto *box = new QCheckBox(text, m_group->parentWidget());
    box->setObjectName(QLatin1String(name));
    m_group->addWidget(box);
    return box;
}

void OptionsPage::addRows(std::initializer_list<OptionRow> rows)
{
    for (const OptionRow &row : rows)
        m_rows.emplace_back(addCheck(row.control, QCoreApplication::translate("KxDlgOption", row.text)), row);
}

void OptionsPage::load()
{
    KVApplication *application = KVApplication::getInstance();
    const bool hasWindow = application->activeWindow();
    for (const auto &[box, row] : m_rows) {
        // An Inverted row with setting 1 gives true != true, a clear box; 0 gives a checked one.
        box->setChecked((application->settings()->number(row.setting) > 0) != bool(row.traits & OptionRow::Inverted));
        box->setEnabled(hasWindow || !(row.traits & OptionRow::NeedsWindow));
    }
}

void OptionsPage::apply()
{
    IKSettings *settings = KVApplication::getInstance()->settings();
    for (const auto &[box, row] : m_rows) {
        // A row that needs a window keeps its setting while there is none.
        if (box->isEnabled())
            settings->SetValue(row.setting, box->isChecked() != bool(row.traits & OptionRow::Inverted));
    }
}
