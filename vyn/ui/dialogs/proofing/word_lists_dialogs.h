#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/review/spelling.h"

class QLabel;
class QLineEdit;
class QListWidget;
class QPushButton;

/// The files with the user's own words. The first one takes new words.
class KxCustomDictionaryDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxCustomDictionaryDlg(QWidget *parent = nullptr);
    int dialogType() const override { return WordListsDialog; }
    HRESULT dialogUpdate() override;

private:
    bool hasRoom();
    /// The number of the current list; -1 for none.
    int current() const;
    void add(const QString &path);
    void addNew();
    void addFile();
    void removeList();
    void editWords();

    QListWidget *m_list;
    QLabel *m_path;
    QVector<int> m_rows; ///< numbers of the lists
    QString m_folder; ///< of the file that was added last
};

/// The words of one file.
class KxEditDictionaryDlg : public KxShellDialog {
    Q_OBJECT
public:
    KxEditDictionaryDlg(int list, QWidget *parent);
    int dialogType() const override { return 0; }

private:
    void followText(const QString &text);
    void addWord();
    void removeWords();
    void tellUnwritable();

    int m_number;
    QLineEdit *m_word;
    QListWidget *m_words;
    QPushButton *m_add, *m_delete;
};
