#pragma once
#include "core/runtime/document_properties.h"

#include <QMap>

class KVPresentation;
struct IPresentation;

enum IntegrityStamp { StampNew = 1, StampSaved = 2, StampSavedAs = 3 };
/// A fresh value that tells this document from all others. Saving it in its place leaves the one that it has.
void stampIntegrityCheckValue(IKDocumentProperties *custom, IntegrityStamp kind);
/// Empty without one.
QString integrityCheckValue(IKDocumentProperties *custom);
/// The numbers that a document got whenever people saved it on this computer under another name, the latest last. Versions of colleagues bear them,
/// too, but nobody can make one up.
QStringList ownDocuments(IKDocumentProperties *custom);

/// Language and version of the program that saved it last.
void stampBuildVersion(IKDocumentProperties *custom);

/// What people and other programs added, such as the client of the deck that this one was made from. By name, with their values.
QMap<QString, QString> furtherProperties(IKDocumentProperties *custom);

/// Empty where it only follows the first slide.
QString writtenTitle(KVPresentation *presentation);
/// What people wrote into the file's properties, or took over with it.
QStringList writtenProperties(KVPresentation *presentation);

/// It was made from a template, whose title, author and times aren't its own, nor how its maker showed, printed and looked at it.
void beginProperties(KVPresentation *presentation);

/// The title that the file would have if nobody chose one.
QString titleFromSlides(IKDocumentProperties *builtin, IPresentation *presentation);

/// Counts the save and tells who made it and what the document holds now.
void updateBuiltinPropertiesBeforeSave(IKDocumentProperties *builtin, IPresentation *presentation);
