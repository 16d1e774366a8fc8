/*
 * Declares the dialog for the properties of a presentation. The helpers read the presentation anew
 * at each call, so they show what is stored and not what was typed.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/runtime/document_properties.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentation.h"

class QCheckBox;
class QFormLayout;
class QLineEdit;
class QPlainTextEdit;

/// What a presentation says about itself. Its object is the KVPresentation.
class KxDocumentPropertiesDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxDocumentPropertiesDlg(QWidget *parent = nullptr);
    int dialogType() const override { return PropertiesDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    // Needs m_presentation, which dialogUpdate sets.
    IKDocumentProperties *properties() const { return m_presentation->properties(BuiltinProperties); }
    QString text(uint32_t id) const { return documentProperty(properties(), id).toQString(); }
    void showFacts();

    zbase::tv_stdptr<KVPresentation> m_presentation;
    QFormLayout *m_facts;
    // One field for each entry of the table in the source file, in the same order.
    QVector<QLineEdit *> m_lines;
    QPlainTextEdit *m_comments;
    QCheckBox *m_preview, *m_removesFurther;
};
