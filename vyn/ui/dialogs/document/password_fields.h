#pragma once
#include "core/markup/document_passwords.h"
#include "vyn/application/presentation/presentation.h"

#include <QWidget>

class QComboBox;
class QGroupBox;
class QLabel;
class QLineEdit;
struct IDlgError;

/// Passwords to open and to change the file of a presentation. They hold from the next save.
class KPasswordFields : public QWidget {
    Q_OBJECT
public:
    explicit KPasswordFields(KVPresentation *presentation);
    void load();
    void findFaults(IDlgError &errors);
    void apply();

private:
    struct Section {
        QGroupBox *box;
        QLineEdit *password, *again;
        bool wasSet;
    };
    Section addSection(const QString &title, const char *name, const QString &first, const QString &second);

    zbase::tv_stdptr<KVPresentation> m_presentation;
    zbase::tv_stdptr<IKDocumentPasswords> m_passwords;
    Section m_open, m_change;
    QLineEdit *m_hint;
    QComboBox *m_keyBits;
    QLabel *m_oldCipher; ///< instead of the choice
    QLabel *m_oldLock;
};
