/*
 * Pairs dialog numbers with functions that build the dialogs and hands the pairs to
 * KxShellDialogFactory, so that callers can ask for a dialog without knowing its class. kDialogs
 * holds the pairs as constants: many rows use make(), which creates a dialog class directly, while
 * others name a maker function or the reuse of a modeless dialog. registerDialogs() walks the
 * table and then registers the link dialog with a second factory as well. No dialog is built until
 * one of the stored functions is called, so registration has to come before the first request by
 * number.
 */
#include "vyn/ui/dialogs/dialogs.h"

#include "core/app/dialog/dialog_wrapper.h"
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/design/page_setup.h"
#include "vyn/commands/edit/clipboard.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/file/macros.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/commands/insert/text_boxes.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/commands/show/show.h"
#include "vyn/commands/slides/sections.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/commands/text/language.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/ui/dialogs/document/page_setup_dialog.h"
#include "vyn/ui/dialogs/document/passwords_dialog.h"
#include "vyn/ui/dialogs/document/permission_dialog.h"
#include "vyn/ui/dialogs/document/properties_dialog.h"
#include "vyn/ui/dialogs/document/readers_dialog.h"
#include "vyn/ui/dialogs/document/rename_file.h"
#include "vyn/ui/dialogs/edit/links_dialog.h"
#include "vyn/ui/dialogs/edit/paste_special_dialog.h"
#include "vyn/ui/dialogs/export/export_pdf_dialog.h"
#include "vyn/ui/dialogs/export/export_pdf_progress.h"
#include "vyn/ui/dialogs/export/package_dialog.h"
#include "vyn/ui/dialogs/export/pictures_dialog.h"
#include "vyn/ui/dialogs/format/bullets_dialog.h"
#include "vyn/ui/dialogs/format/compress_pictures_dialog.h"
#include "vyn/ui/dialogs/format/format_dialogs.h"
#include "vyn/ui/dialogs/format/format_table_dialog.h"
#include "vyn/ui/dialogs/format/line_break_dialogs.h"
#include "vyn/ui/dialogs/format/line_spacing_dialog.h"
#include "vyn/ui/dialogs/format/wordart_text_dialog.h"
#include "vyn/ui/dialogs/insert/action_settings_dialog.h"
#include "vyn/ui/dialogs/insert/custom_textbox_dialogs.h"
#include "vyn/ui/dialogs/insert/date_time_dialog.h"
#include "vyn/ui/dialogs/insert/equation_options_dialog.h"
#include "vyn/ui/dialogs/insert/header_footer_dialog.h"
#include "vyn/ui/dialogs/insert/link_color_dialog.h"
#include "vyn/ui/dialogs/insert/object_display_dialog.h"
#include "vyn/ui/dialogs/media/media_options_dialog.h"
#include "vyn/ui/dialogs/insert/signature_dialog.h"
#include "vyn/ui/dialogs/macros/add_ins_dialog.h"
#include "vyn/ui/dialogs/macros/macros_dialog.h"
#include "vyn/ui/dialogs/macros/security_dialog.h"
#include "vyn/ui/dialogs/media/media_questions.h"
#include "vyn/ui/dialogs/media/trim_media_dialog.h"
#include "vyn/ui/dialogs/options/options_dialog.h"
#include "vyn/ui/dialogs/options/shortcuts_dialog.h"
#include "vyn/ui/dialogs/print/print_code_dialog.h"
#include "vyn/ui/dialogs/print/print_panel.h"
#include "vyn/ui/dialogs/proofing/find_replace.h"
#include "vyn/ui/dialogs/proofing/font_substitution.h"
#include "vyn/ui/dialogs/proofing/replace_font.h"
#include "vyn/ui/dialogs/proofing/spelling_dialog.h"
#include "vyn/ui/dialogs/proofing/word_lists_dialogs.h"
#include "vyn/ui/dialogs/slides/involved_template_dialog.h"
#include "vyn/ui/dialogs/slides/master_layout_dialog.h"
#include "vyn/ui/dialogs/slides/new_from_template_dialog.h"
#include "vyn/ui/dialogs/slides/rename_dialogs.h"
#include "vyn/ui/dialogs/slides/theme_set_dialogs.h"
#include "vyn/ui/dialogs/tables/table_size_dialog.h"
#include "vyn/ui/dialogs/view/grid_dialog.h"
#include "vyn/ui/dialogs/view/zoom_dialog.h"
#include "vyn/ui/registration.h"
#include "vyn/ui/show/count_down_dialogs.h"
#include "vyn/ui/show/custom_shows_dialog.h"
#include "vyn/ui/show/display_settings.h"
#include "vyn/ui/show/set_up_show_dialog.h"

namespace {

// Turns a dialog class into a plain function with the signature that KxShellDialogFactory::Creator
// asks for, since the address of a constructor can't be taken. Each `make<Dialog>` in the table
// becomes a function of its own, so the full class definition has to be included here, and the
// class needs a constructor that can be called with a parent widget. Dialogs with a maker function
// of their own need only its declaration.
template <class Dialog> IShellDialogInit *make(QWidget *parent)
{
    // The conversion from the class to IShellDialogInit also adjusts the pointer where the
    // interface isn't the first base. It compiles only if the class derives from the interface
    // accessibly and unambiguously, so a dialog without it is caught by the build and not when
    // somebody opens it.
    return new Dialog(parent);
}

// Whoever opens a dialog knows it by number.
constexpr struct {
    // Some numbers are plain constants, others the Id that a dialog class carries. The Id may come
    // from another class than the one that is built: KxParagraphDlg::Id makes a KxVynParagraphDlg.
    // Rows aren't compared with each other, so a number that stands twice reaches the factory
    // twice. The test in dialogs_test.cpp asks for 1 to 65535 (0xFFFF), so a row beyond that would
    // go untried.
    int id;
    // Find and replace and spelling put KxModelessDialog::openOrNew here in place of make(). The
    // member shares its name with the template above, but the initialisers below stand outside the
    // struct's scope, so `make<...>` there still means the template. Function addresses are
    // constant expressions, which lets the whole table be constexpr: it is complete before any
    // code runs.
    KxShellDialogFactory::Creator make;
} kDialogs[] = {
    { OptionsDialog, make<KxOptionsDlg> },
    { KxCustomShortCutDlg::Id, make<KxCustomShortCutDlg> },
    { PasteSpecialDialog, make<KxPasteSpecialDlg> },
    { PageSetupDialog, make<KxPageSetupDlg> },
    { PrintDialog, make<KxVynPrintDlg> },
    { PrintCodeDialog, make<KxPrintCodeDlg> },
    { ScaleSlidesDialog, make<KxVynScaleSlideModeDlg> },
    { KxRenameFileDlg::Id, make<KxRenameFileDlg> },
    { PasswordsDialog, make<KxDocumentPasswordsDlg> },
    { PropertiesDialog, make<KxDocumentPropertiesDlg> },
    { ReadersDialog, make<KReadersDialog> },
    { PermissionInformationDialog, make<KxVynPermissionInformationDlg> },
    { ExportPdfDialog, make<KxExportPDFDlg> },
    { ExportOfdDialog, make<KxExportOFDDlg> },
    { PdfProgressDialog, make<KxExportToPDFProgressDlg> },
    { OfdProgressDialog, make<KxExportToOFDProgressDlg> },
    { KxExportPicturesDlg::Id, make<KxExportPicturesDlg> },
    { KxPackgeDlg::Id, make<KxPackgeDlg> },
    { ExportVideoDialog, makeExportVideoDialog },
    { WhichSlidesDialog, makeWhichSlidesDialog },
    { CompatibilityDialog, makeCompatibilityDialog },
    { EmbedFontsDialog, makeEmbedFontsDialog },

    { FindReplaceDialog, KxModelessDialog::openOrNew<KxFindReplaceDlg> },
    { KxReplaceFontDlg::Id, make<KxReplaceFontDlg> },
    { KxFontSubstitutionDlg::Id, make<KxFontSubstitutionDlg> },
    { SpellingDialog, KxModelessDialog::openOrNew<KxCheckSpellingDlg> },
    { WordListsDialog, make<KxCustomDictionaryDlg> },
    { ThesaurusDialog, makeThesaurusDialog },
    { TextLanguageDialog, makeTextLanguageDialog },
    { ChineseDialog, makeChineseDialog },

    { FormatShapeDialog, make<KxFormatShapeDlg> },
    { FillEffectsDialog, make<KxFillEffectsDlg> },
    { BackgroundDialog, make<KxBackgroundDlg> },
    { KxParagraphDlg::Id, make<KxVynParagraphDlg> },
    { LineSpacingDialog, make<KxLineSpaceDlg> },
    { LineBreakDialog, make<KxAsianLineBreakDlg> },
    { TypographyDialog, make<KxTypograpgyDlg> },
    { BulletsNumberingDialog, make<KxBulletsNumberingDlg> },
    { WordArtTextDialog, make<KxEditWordArtTextDlg> },
    { FormatTableDialog, make<KxFormatTableDlg> },
    { CompressPicturesDialog, make<KxCompressPicturesDlg> },
    { tables::InsertTableDialog, makeInsertTableDialog },
    { tables::SplitCellsDialog, makeSplitCellsDialog },

    { LinkDialog, makeLinkDialog },
    { LinkColorDialog, make<KxHyperlinkColorDlg> },
    { EditLinksDialog, make<KxEditLinksDlg> },
    { ActionSettingsDialog, make<KxVynActionSettingsDlg> },
    { HeaderFooterDialog, make<KxHeaderFooterDlg> },
    { DateTimeDialog, make<KxDateAndTimeDlg> },
    { equations::OptionsDialog, make<KxVynEquationOptionsDlg> },
    { AddCustomTextboxDialog, make<KxAddCustomTextboxDlg> },
    { FirstCustomTextboxDialog, make<KxFirstAddCustomTextboxDlg> },
    { media::TrimDialog, make<KxTrimMediaDlg> },
    { media::SoundDialog, make<KxSoundOptionsDlg> },
    { media::MovieDialog, make<KxMovieOptionsDlg> },
    { media::InsertDialog, make<KxInsertMediaDlg> },
    { media::DeleteMusicDialog, make<KxDeleteBkgndMusicDlg> },
    { RecordSoundDialog, makeRecordSoundDialog },
    { WebPageDialog, makeWebPageDialog },
    { SignatureDialog, make<KxSignatureDlg> },
    { ObjectDisplayDialog, make<KxObjectDisplayDlg> },

    { RenameSectionDialog, make<KxRenameSectionDlg> },
    { InvolvedTemplateDialog, make<KxInvolvedTemplateDlg> },
    { NewFromTemplateDialog, make<KxNewFromTemplateDlg> },
    { ThemeColorsDialog, make<KxEditColorSchemeDlg> },
    { ThemeFontsDialog, make<KxEditFontSchemeDlg> },
    { RenameMasterDialog, make<KxRenameMasterDlg> },
    { MasterLayoutDialog, make<KxMasterViewLayoutDlg> },
    { GridDialog, make<KxGridAndGuidsDlg> },
    { ZoomDialog, make<KxViewZoomDlg> },

    { MacrosDialog, make<KxMacrosDlg> },
    { MacroSecurityDialog, make<KxMacroSecurityDlg> },
    { AddInsDialog, make<KxAddInsDlg> },

    { KxSetupShowDlg::Id, make<KxSetupShowDlg> },
    { KxVynExtendModeGuideDlg::Id, make<KxVynExtendModeGuideDlg> },
    { CustomShowsDialog, make<KxCustomShowsDlg> },
    { CountDownSettingsDialog, make<kxVynCountDownGlobalSetWidget> },
    { CountDownStartDialog, make<kxVynCountDownSetWidget> },
    { SaveInkDialog, makeSaveInkDialog },
    { ShowHelpDialog, makeShowHelpDialog },
    { BrowseSlidesDialog, makeBrowseSlidesDialog },
    { SpeakerNotesDialog, makeSpeakerNotesDialog },
};

}

// Needs no window or document, because it passes on numbers and function pointers. For a new
// dialog a row in kDialogs is enough. Its widget has to be a QDialog, and initialising it with a
// null object has to either fail or leave a dialog that can be shown and rejected, since
// dialogs_test.cpp tries that as well as a real presentation.
void registerDialogs()
{
    // Rows are registered in the order of the table, and none builds on an earlier one, so they
    // can be regrouped freely.
    for (const auto &dialog : kDialogs)
        KxShellDialogFactory::registerDialog(dialog.id, dialog.make);
    // LinkDialog is registered with both factories: the loop gave makeLinkDialog() to the one, and
    // here the other gets makeLinkPlaces(). That function takes no parent and returns a
    // KDialogWrapperBase, so it doesn't fit the Creator type and can't be a row of the table.
    KxDialogWrapperFactory::registerDialog(LinkDialog, makeLinkPlaces);
}
