#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/insert/insert.h"

class QCheckBox;
class QComboBox;
class QListWidget;

/// The date of today in all formats of a language.
QStringList datesIn(int language);
/// Languages that dates are offered in, with the one that is wanted as the current one.
void fillWithLanguages(QComboBox *box, int language);

class KxDateAndTimeDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxDateAndTimeDlg(QWidget *parent = nullptr);
    int dialogType() const override { return DateTimeDialog; }
    void dialogUserdataChanged() override;
    void accept() override;

private:
    void fillFormats();

    QListWidget *m_formats;
    QComboBox *m_language;
    QCheckBox *m_updates;
};
