#pragma once
#include "core/base/ptr.h"
#include "core/markup/document_passwords.h"

struct IPresentation;

/// Those that its next file gets. Null without a presentation.
zbase::tv_stdptr<IKDocumentPasswords> passwordsOf(IPresentation *presentation);
