#pragma once
// Pages of the options dialog. Most controls are a row in a table; what does more is code of its page.
#include "vyn/api/interfaces/settings.h"

#include <QWidget>

#include <vector>

class KVPresentation;
struct IDlgError;
class QCheckBox;
class QVBoxLayout;

/// A check box that shows a setting.
struct OptionRow {
    enum Trait { Plain, NeedsWindow = 1, Inverted = 2 };
    const char *control, *text;
    Setting::Id setting;
    int traits = Plain;
};

class OptionsPage : public QWidget {
    Q_OBJECT
public:
    OptionsPage();
    /// Shows what holds now.
    virtual void load();
    /// Adds the fields with something that can't be, and removes those that are right by now.
    virtual void findFaults(IDlgError &) { }
    virtual void apply();

protected:
    /// Groups lie below each other; whatever is added goes into the last one.
    QVBoxLayout *addGroup(const QString &title, const char *name = nullptr);
    void addRows(std::initializer_list<OptionRow> rows);
    QCheckBox *addCheck(const char *name, const QString &text);
    QVBoxLayout *group() const { return m_group; }

private:
    QVBoxLayout *m_page, *m_group = nullptr;
    std::vector<std::pair<QCheckBox *, OptionRow>> m_rows;
};

// The presentation is the one whose options are shown, null without any.
OptionsPage *makeViewOptions(KVPresentation *presentation);
OptionsPage *makeEditOptions(KVPresentation *presentation);
OptionsPage *makeGeneralOptions(KVPresentation *presentation);
OptionsPage *makeBackupOptions(KVPresentation *presentation);
OptionsPage *makePrintOptions(KVPresentation *presentation);
OptionsPage *makeSpellingOptions(KVPresentation *presentation);
OptionsPage *makeSecurityOptions(KVPresentation *presentation);
OptionsPage *makeTrustOptions(KVPresentation *presentation);
OptionsPage *makeRibbonOptions(KVPresentation *presentation);
OptionsPage *makeQuickAccessOptions(KVPresentation *presentation);
OptionsPage *makeFeedbackOptions(KVPresentation *presentation);
OptionsPage *makeLanguageOptions(KVPresentation *presentation);
OptionsPage *makeServicesOptions(KVPresentation *presentation);
