#pragma once

class VynIndividualShape;

/// Writes everything into the shape that it takes from the placeholders it follows and from the master's text styles. It
/// is no placeholder then, and goes on looking as it did.
void releasePlaceholder(VynIndividualShape *shape);
/// The same for what the placeholder says itself and its follower doesn't, before the placeholder goes.
void handOnLook(VynIndividualShape *placeholder, VynIndividualShape *follower);
/// An empty placeholder looks like the master's prompt where only that says how: LibreOffice writes no text styles.
void takeLookOfPrompt(VynIndividualShape *shape);
