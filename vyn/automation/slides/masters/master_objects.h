#pragma once
// The automation objects of designs, masters and layouts, made anew for whoever asks. Parents are presentations.
// Out-parameters come with a reference.
#include "core/base/types.h"

#include <vector>

class KVPresentation;
class TemplateFile;
struct DesignUse;
struct IKCoreObject;
struct IMaster;
struct IMasterBase;
struct ISlideBase;
struct ISlideLayout;
namespace vynoldapi {
struct CustomLayout;
struct Design;
struct Designs;
struct GeneralMasterRange;
struct _Master;
}

/// Slide master, notes master or handout master.
HRESULT createMasterObject(IKCoreObject *parent, IMasterBase *master, vynoldapi::_Master **out);
HRESULT createCustomLayoutObject(IKCoreObject *parent, ISlideLayout *layout, vynoldapi::CustomLayout **out);
/// Of masters alone it is a MasterRange, of layouts alone a CustomLayoutRange.
HRESULT createMasterRange(
    IKCoreObject *parent, const std::vector<IMasterBase *> &pages, vynoldapi::GeneralMasterRange **out);
/// All or none: not layouts that slides follow, nor every master.
bool canDeleteSlideMasters(const std::vector<IMasterBase *> &pages);
HRESULT createDesign(IKCoreObject *parent, IMaster *master, vynoldapi::Design **out);
HRESULT createDesigns(KVPresentation *presentation, vynoldapi::Designs **out);

/// Brings the designs of a presentation or template file into the presentation, the one of its first slide first. Their
/// names become unique. Inside the caller's step.
HRESULT loadDesigns(KVPresentation *presentation, const TemplateFile &source, IMaster **first);
/// As applyDesign, with the design that the first slide of the file shows.
HRESULT applyTemplate(KVPresentation *presentation, const TemplateFile &source, const DesignUse &use,
    const std::vector<ISlideBase *> &pages, IMaster **used = nullptr);
