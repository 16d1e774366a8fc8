#pragma once
// Sounds and videos in a package.
#include <QString>

struct IKExObjAtom;
namespace dml {
struct WriteContext;
}

namespace pptxrw {

/// The extension and relationship that say that a medium lies in the file.
constexpr char kMediaExtension[] = "{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}";
/// In that extension: what the medium's file was called before it came into this one.
constexpr char kMediaNameExtension[] = "{7E1C3B52-94AD-4F06-8B3E-5A20D6C1F974}";
constexpr char kMediaRelation[] = "http://schemas.microsoft.com/office/2007/relationships/media";

/// Tells media apart.
QString mediaDigest(const IKExObjAtom *medium);
/// The same, and how it is cut.
QString mediaUseDigest(IKExObjAtom *medium);
/// The medium's part, written the first time. Empty for links.
QString writeMediaPart(dml::WriteContext &, const IKExObjAtom *medium);

}
