#pragma once

namespace script {

/// Commits what scripts have begun and not ended: until then, nobody could undo anything.
void commitOpenSteps();

}
