/*
 * Declares the command for font sizes and a variant that also previews them. The plain one holds
 * the sizes and the width of the box; the variant adds the previewer as a second base class and
 * reuses the conversion in setRequested().
 */
#pragma once
#include "vyn/ui/ribbon/text/font_previewer.h"

/// Sizes in points; the core counts twentieths of them.
class KxVynFontSizeCommand : public KxFontSizeComboboxCommandBase {
    Q_OBJECT
    Q_PROPERTY(int fixedWidth READ fixedWidth WRITE setFixedWidth)
public:
    KxVynFontSizeCommand(QObject *host, QObject *parent);
    // In scaled pixels, unlike the value that setFixedWidth() takes; -1 if none was set.
    int fixedWidth() const { return m_width; }
    /// Unscaled pixels.
    void setFixedWidth(int width);
    void copyProperties(KCommand *target) override;
    QWidget *createPocketWidget(QWidget *parent) override;
    void comboBoxTriggered(const QString &text) override;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;

protected:
    /// False when the text is no size.
    bool setRequested(const QString &text);

private:
    // The two sizes are in twentieths of a point; -1 means that none is known yet.
    int m_requested = -1, m_shown = -1, m_width = -1;
};

class KxVynFontSizePreviewCommand : public KxVynFontSizeCommand, public KVynCmdFontPreviewer {
    Q_OBJECT
public:
    using KxVynFontSizeCommand::KxVynFontSizeCommand;
    void update() override;
    QWidget *createPocketWidget(QWidget *parent) override;
    // Hides the previewer's overloads of this name, which the line below makes visible again.
    bool simulateTrigger(const QString &text) override;
    using KVynCmdFontPreviewer::simulateTrigger;
};
