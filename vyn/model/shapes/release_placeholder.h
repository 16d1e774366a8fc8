#pragma once

class VynIndividualShape;
struct ISlideBase;

/// Writes everything into the shape that it takes from the placeholders it follows and from the master's text styles. It
/// is no placeholder then, and goes on looking as it did.
void releasePlaceholder(VynIndividualShape *shape);
/// The same for what the placeholder says itself and its follower doesn't, before the placeholder goes.
void handOnLook(VynIndividualShape *placeholder, VynIndividualShape *follower);
/// LibreOffice writes no text styles: only the prompts of its masters tell how texts look. The master's styles get their
/// fonts and sizes, which all texts of such files name themselves.
void takeLettersOfPrompts(ISlideBase *master);
/// Paragraphs leave out what is usual there, so only new placeholders can have those of the prompt.
void takeLookOfPrompt(VynIndividualShape *shape);
