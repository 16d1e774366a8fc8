#pragma once
#include <QWidget>

class QHBoxLayout;
class QLineEdit;
struct IDlgError;

/// A folder that people type or choose.
class KFolderField : public QWidget {
    Q_OBJECT
public:
    KFolderField(const char *name, const QString &label);
    QLineEdit *edit() const { return m_edit; }
    QHBoxLayout *row() const { return m_row; } ///< for buttons that belong to it
    /// message: with %1 for the folder.
    void findFaults(IDlgError &errors, const QString &message) const;

private:
    QLineEdit *m_edit;
    QHBoxLayout *m_row;
};
