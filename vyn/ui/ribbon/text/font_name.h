/*
 * Declares the font box for presentations and the command that owns it. The box supplies the lists
 * and the helper for online fonts; the command applies the fonts and, through its second base
 * class, takes part in previews.
 */
#pragma once
#include "vyn/ui/ribbon/text/font_previewer.h"

/// Knows the fonts of the theme and of the presentation.
class KxVynGalleryFontComboBox : public KxGalleryFontPreviewComboBox {
    Q_OBJECT
public:
    using KxGalleryFontPreviewComboBox::KxGalleryFontPreviewComboBox;
    void updateThemeFonts() override;
    QStringList getDocumentFonts(IKDocument *document) override;
    KxOnlineFontResumeHelper *createResumeHelper(QObject *parent) override;
};

class KxVynFontComboboxCommand : public KxFontComboboxCommand, public KVynCmdFontPreviewer {
    Q_OBJECT
public:
    using KxFontComboboxCommand::KxFontComboboxCommand;
    void update() override;
    QWidget *createPocketWidget(QWidget *parent) override;
    // Declaring this overload hides the inherited ones of the same name, so the previewer's are
    // brought back below.
    bool simulateTrigger(KGalleryModelAbstractItem *item) override;
    using KVynCmdFontPreviewer::simulateTrigger;

protected:
    void onFontMissing(const QString &family) override;
};
