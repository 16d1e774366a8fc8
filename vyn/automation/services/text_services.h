#pragma once
#include "core/base/core_object.h"

// Words and languages for add-ins and scripts.
IKCoreObject *createSpellingService(IKCoreObject *parent);
IKCoreObject *createThesaurus(IKCoreObject *parent);
IKCoreObject *createLanguageGuesser(IKCoreObject *parent);
IKCoreObject *createTextSegmentation(IKCoreObject *parent);
