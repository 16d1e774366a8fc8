#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/markup/document_readers.h"
#include "vyn/application/presentation/file_dialogs.h"

class KVPresentation;
class QTableWidget;

/// Who may open a presentation, which is the object, and do what with it.
class KReadersDialog : public KxShellDialog {
    Q_OBJECT
public:
    explicit KReadersDialog(QWidget *parent = nullptr);
    int dialogType() const override { return ReadersDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    enum Column { Name, Rights, LastDay, Password, ColumnCount };

    void addRow(const DocumentReader &reader);
    /// The widget of a cell.
    template <class Field> Field *field(int row, Column column) const;

    KVPresentation *m_presentation = nullptr;
    QTableWidget *m_table;
    QVector<QByteArray> m_locks; ///< of each row; empty for new readers
};
