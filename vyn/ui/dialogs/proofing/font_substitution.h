#pragma once
#include "core/app/dialog/shell_dialog.h"

#include <QElapsedTimer>
#include <QMap>

class KComboBox;
class QLabel;
class QTreeWidget;

/// Which installed fonts show the texts whose fonts this machine lacks. Texts keep the names of their fonts, unless the
/// user converts them for good.
class KxFontSubstitutionDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 32835;

    explicit KxFontSubstitutionDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    HRESULT dialogUpdate() override;
    void accept() override;
    void done(int result) override;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void showRow();
    void showChoices();
    void choose(const QString &family);
    void convert();
    /// The choices that differ from what was there.
    QMap<QString, QString> changes() const;

    QTreeWidget *m_table;
    KComboBox *m_family;
    QLabel *m_sample, *m_sentence;
    QMap<QString, QString> m_before;
    QElapsedTimer m_shown;
};
