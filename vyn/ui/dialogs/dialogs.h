/*
 * Declares functions that each build one dialog and return it by its interface, so that the table
 * in dialogs.cpp gets by with forward declarations.
 */
#pragma once
// Makers of dialogs whose classes nobody else needs.
class KDialogWrapperBase;
class QWidget;
struct IShellDialogInit;

IShellDialogInit *makeBrowseSlidesDialog(QWidget *parent);
IShellDialogInit *makeChineseDialog(QWidget *parent);
IShellDialogInit *makeEmbedFontsDialog(QWidget *parent);
IShellDialogInit *makeExportVideoDialog(QWidget *parent);
IShellDialogInit *makeLinkDialog(QWidget *parent);
// Unlike its neighbours it takes no parent and returns a wrapper, so it goes to
// KxDialogWrapperFactory.
KDialogWrapperBase *makeLinkPlaces();
IShellDialogInit *makeRecordSoundDialog(QWidget *parent);
IShellDialogInit *makeWebPageDialog(QWidget *parent);
IShellDialogInit *makeSaveInkDialog(QWidget *parent);
IShellDialogInit *makeShowHelpDialog(QWidget *parent);
IShellDialogInit *makeSpeakerNotesDialog(QWidget *parent);
IShellDialogInit *makeTextLanguageDialog(QWidget *parent);
IShellDialogInit *makeThesaurusDialog(QWidget *parent);
IShellDialogInit *makeWhichSlidesDialog(QWidget *parent);
IShellDialogInit *makeCompatibilityDialog(QWidget *parent);
