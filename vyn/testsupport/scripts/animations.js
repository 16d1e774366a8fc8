// Effects, their times, options and behaviours, and the older settings of shapes. Argument: a folder to write to.
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, vyLayoutObject);
const list = slide.Shapes.Item(2), box = slide.Shapes.AddShape(1, 100, 100, 200, 80), star = slide.Shapes.AddShape(92, 300, 100, 90, 90);
list.TextFrame.TextRange.Text = "One\rTwo\rThree";
const main = slide.TimeLine.MainSequence;
const order = () => [...main].map(effect => effect.EffectType + (effect.Exit ? "x" : "")).join(" ");

// Adding: number, level, start, exit, place
const fly = main.AddEffect(box, 2, 0, 1, false, -1), fade = main.AddEffect(box, 10, 0, 3, true, -1);
main.AddEffect(star, 61, 0, 2, false, 1);
same(order(), "61 2 10x", "order of effects");
same([fly.Index, fly.Timing.TriggerType, fade.Timing.TriggerType, fade.Shape.Id], [2, 1, 3, box.Id], "effects");
fails(() => main.AddEffect(box, 2, 0, 4, false, -1), "a click on a shape in the main sequence");
fails(() => main.AddEffect(box, 52, 0, 1, false, -1), "an effect that doesn't exist");
const first = main.AddEffect(list, 1, 2, 1, false, -1);
same([main.Count, first.Paragraph, first.TextRangeStart, first.TextRangeLength], "6,1,0,4", "a text by paragraphs");
same([first.EffectInformation.BuildLevel, main.Item(6).Paragraph], "2,3", "levels");

// Moving
fade.MoveTo(1);
same(order(), "10x 61 2 1 1 1", "after MoveTo");
fade.MoveAfter(fly);
same(order(), "61 2 10x 1 1 1", "after MoveAfter");
fly.MoveBefore(main.Item(1));
same(order(), "2 61 10x 1 1 1", "after MoveBefore");
fails(() => fly.MoveTo(7), "a place behind the end");

// Times
const timing = fly.Timing;
for (const [name, value] of Object.entries({ Duration: 2.5, TriggerDelayTime: 0.25, RepeatCount: 3, Accelerate: 0.25, Decelerate: 0.5,
    AutoReverse: -1, RewindAtEnd: -1, Restart: 2 })) {
    timing[name] = value;
    same(timing[name], value, name);
}
timing.SmoothStart = true;
same(timing.Accelerate, 0.5, "a smooth start");
fails(() => timing.TriggerDelayTime = -1, "a delay into the past");
fails(() => timing.TriggerType = 4, "a click on no shape");
fails(() => timing.TriggerShape = null, "no shape to click on");
timing.RepeatCount = -2;
same(timing.RepeatCount, -2, "until the next click");

// Options
fly.EffectParameters.Direction = 4;
same(fly.EffectParameters.Direction, 4, "direction");
fails(() => fly.EffectParameters.Direction = 16, "a direction that it hasn't");
main.Item(2).EffectParameters.Amount = 90;
same(main.Item(2).EffectParameters.Amount, 90, "angle");
fly.Exit = true;
same([fly.EffectType, fly.Exit, fly.EffectParameters.Direction], "2,-1,4", "the way out");
fly.EffectInformation.TextUnitEffect = 1;
same(fly.EffectInformation.TextUnitEffect, 1, "letters");
main.ConvertToAfterEffect(fly, 2, 0, 0);
same(fly.EffectInformation.AfterEffect, 2, "what follows");
fly.EffectInformation.SoundEffect.Name = "Applause";
same([fly.EffectInformation.SoundEffect.Name, fly.EffectInformation.SoundEffect.Type], "applause.wav,2", "sound");

// What it does
const spin = main.Item(2).Behaviors.Item(1);
spin.RotationEffect.By = 45;
same(spin.RotationEffect.By, 45, "a turn");
fails(() => spin.FilterEffect.Type = 1, "the filter of a turn");
const moved = main.Item(2).Behaviors.Add(5, -1).PropertyEffect;
moved.Property = 2;
const point = moved.Points.Add(-1);
point.Time = 0.5;
point.Value = "#ppt_y+0.1";
same([moved.Property, moved.Points.Count, moved.Points.Item(1).Value, main.Item(2).Behaviors.Count], "2,1,#ppt_y+0.1,2", "points");

const shown = main.Item(2).Behaviors.Add(8, -1).SetEffect;
shown.To = 0;
same([shown.Property, shown.To], "8,hidden", "a switch in the words of files");
const tint = main.Item(2).Behaviors.Add(2, -1).ColorEffect;
tint.To.RGB = 0x112233;
tint.From.RGB = 0x445566;
same([tint.To.RGB, tint.From.RGB], [0x112233, 0x445566], "colours of a behaviour");

// Pieces are known by themselves, not by their place.
const pieces = main.Item(2).Behaviors, late = pieces.Item(pieces.Count), early = pieces.Add(5, 1);
same([early.Type, late.Type, pieces.Item(1).Type, pieces.Count], "5,2,5,5", "kinds of behaviours");
late.Timing.Duration = 1.5;
late.Additive = 2;
late.Accumulate = 2;
early.Type = 8;
early.SetEffect.Property = 100;
early.SetEffect.To = 1;
same([early.Type, early.SetEffect.To, late.Timing.Duration, late.Additive, late.Accumulate], "8,bold,1.5,2,2", "what behaviours say");
fails(() => late.Timing.TriggerShape, "a click that begins a behaviour");
fails(() => pieces.Add(5, pieces.Count + 2), "a place behind the end");
early.Type = 5;
early.PropertyEffect.Property = 101;
for (const [value, text] of [[0x0000ff, "#ff0000"], [0x08000005, "accent1"]]) {
    const point = early.PropertyEffect.Points.Add(0);
    point.Value = value;
    same(point.Value.startsWith("#") && (text.startsWith("#") ? point.Value === text : point.Value.endsWith(" [4]")), true, "colour of a point");
}
same(early.PropertyEffect.Points.Item(2).Value, "#ff0000", "points in their order");
early.Delete();
same([pieces.Count, late.Type], "4,2", "after deleting one");
fails(() => early.Type, "the kind of a deleted behaviour");
same([main.Item(4).DisplayName, main.Item(6).DisplayName], "One,Three", "names of paragraphs");

// Countries of a map are told apart by what people call them.
const border = slide.Shapes.BuildFreeform(0, 600, 300);
for (const [x, y] of [[700, 300], [650, 400], [600, 300]])
    border.AddNodes(0, 0, x, y, 0, 0, 0, 0);
const country = border.ConvertToShape();
country.Name = "North";
country.TextFrame.TextRange.Text = "Norge";
same(main.AddEffect(country, 1, 0, 1, false, -1).DisplayName, "North: Norge", "the name of a freeform");
country.Delete();

// A change leaves the rest as it is.
const turned = main.Item(1).Behaviors.Add(4, 1);
fails(() => turned.MotionEffect.Path = "M 0 0 L 1 1", "a way of a turn, which no file can hold");
turned.RotationEffect.By = 30;
const count = main.Item(1).Behaviors.Count;
main.Item(1).EffectParameters.Direction = 2;
same([main.Item(1).Behaviors.Count, main.Item(1).Behaviors.Item(1).RotationEffect.By], [count, 30], "own behaviours after another direction");
const flicker = main.AddEffect(star, 76, 0, 1, false, -1);
flicker.Timing.Duration = 3;
same([flicker.Timing.Duration, flicker.Behaviors.Count > 0], "3,true", "a flicker there and back");
const clear = main.AddEffect(star, 62, 0, 1, false, -1);
for (const length of [-2, -1, 4, -2]) {
    clear.Timing.Duration = length;
    same(clear.Timing.Duration, length, "how long a star is transparent");
}
fails(() => flicker.Timing.Duration = -1, "a flicker without an end");
const bigger = main.AddEffect(box, 57, 0, 1, false, -1);
bigger.Timing.Duration = -2;
same(bigger.Timing.Duration, -2, "how long a text that grows gradually can stay big");
bigger.Delete();
clear.Delete();
const twin = main.Clone(main.Item(4), -1);
main.ConvertToBuildLevel(twin, 0);
same(main.Item(4).Paragraph, 1, "the original of a copied effect");
main.Item(main.Count).Delete();
flicker.Delete();

for (const [number, length] of [[24, 0.001], [153, 2]]) {
    const own = main.AddEffect(star, number, 0, 1, false, -1);
    same([own.EffectType, own.Timing.Duration], [number, length], "an effect that plays otherwise than it is written");
    own.Delete();
}

// Clicks on shapes
const sequences = slide.TimeLine.InteractiveSequences;
const clicked = sequences.Add(-1).AddEffect(star, 10, 0, 4, false, -1);
same([sequences.Count, clicked.Timing.TriggerType, clicked.Timing.TriggerShape.Id], [1, 4, star.Id], "a click on a shape");
fade.Timing.TriggerShape = list;
same([sequences.Count, main.Count, fade.Timing.TriggerShape.Id], [2, 5, list.Id], "another trigger");

// What a change leaves alone
const grown = main.AddEffect(star, 59, 0, 1, false, -1);
grown.Timing.RewindAtEnd = true;
grown.EffectParameters.Direction = 3;
grown.EffectType = 10;
same(grown.Timing.RewindAtEnd, -1, "an effect that rewinds and became another one");
grown.EffectParameters.Direction = 3;
same(grown.EffectParameters.Direction, 3, "the number of an effect without directions");
grown.EffectType = 22;
grown.Behaviors.Item(2).Delete();
const way = grown.EffectParameters.Direction;
fails(() => grown.EffectParameters.Direction = way === 2 ? 3 : 2, "the direction of a wipe that no longer wipes");
same(grown.EffectParameters.Direction, way, "the direction as before");
grown.Delete();

fails(() => fade.Timing.TriggerShape = deck.Slides.Add(2, vyLayoutObject).Shapes.AddShape(1, 0, 0, 9, 9), "a trigger on another slide");
fails(() => deck.Slides.Item(2).TimeLine.MainSequence.Clone(fade, -1), "an effect of another slide");
fails(() => fade.EffectInformation.SoundEffect.ImportFromFile(arguments[0] + "/../animations.js"), "a sound that is none");

// The sound of one effect is there for others, and for clicks.
writeFile(arguments[0] + "/bell.wav", "RIFF\b\0\0\0WAVEfmt ");
fly.EffectInformation.SoundEffect.ImportFromFile(arguments[0] + "/bell.wav");
for (const sound of [fade.EffectInformation.SoundEffect, box.ActionSettings(1).SoundEffect]) {
    sound.Name = "bell.wav";
    same([sound.Name, sound.Type], "bell.wav,2", "a sound of one's own");
}
fade.EffectType = 0;
same([fade.EffectType, fade.Exit], "1,-1", "a way out without a preset disappears");
deck.Slides.Item(2).Delete();

// Undo, deleting, and shapes that go
main.Item(1).Delete();
same(main.Count, 4, "effects after deleting one");
fails(() => fly.Timing.Duration, "the time of a deleted effect");

// The older settings
const settings = box.AnimationSettings;
same([settings.Animate, settings.EntryEffect], "0,0", "a shape at rest");
settings.EntryEffect = 0x0D01;
settings.AdvanceMode = 2;
settings.AdvanceTime = 1.5;
same([settings.Animate, settings.EntryEffect, settings.AdvanceMode, settings.AdvanceTime, settings.AnimationOrder], "-1,3329,2,1.5,2", "settings");
settings.AnimationOrder = 1;
same([settings.AnimationOrder, main.Item(2).Shape.Id], [1, box.Id], "order among shapes that come in");
settings.AfterEffect = 2;
settings.DimColor.RGB = 0x112233;
same([settings.AfterEffect, settings.DimColor.RGB], [2, 0x112233], "a dimmed shape");
same(settings.TextLevelEffect, 16, "a text that comes at once");
const still = slide.Shapes.AddShape(1, 0, 0, 9, 9), pair = slide.Shapes.Range([box.Name, still.Name]).AnimationSettings;
same([pair.Animate, pair.DimColor.Type], "-2,-2", "settings that differ");
settings.SoundEffect.Name = "Applause";
same([settings.SoundEffect.Type, pair.SoundEffect.Type], "2,2", "a sound");
settings.EntryEffect = 0x0A01;
same(settings.EntryEffect, 0x0A05, "strips to the left and up");
settings.TextUnitEffect = 2;
settings.EntryEffect = 0x0D01;
same([settings.TextUnitEffect, settings.AfterEffect, settings.DimColor.RGB], [2, 2, 0x112233], "what stays when another effect comes");
settings.Animate = false;
same(settings.Animate, 0, "a shape at rest again");
const body = list.AnimationSettings, bare = main.Count;
body.AnimateBackground = true;
same([body.AnimateBackground, main.Count], [-1, bare + 1], "what lies behind a text by paragraphs");
body.AnimateBackground = false;
same([body.AnimateBackground, main.Count], [0, bare], "a text by paragraphs alone");
same([still.AnimationSettings.DimColor.SchemeColor, sequences.Count > 0], "3,true", "colour of a shape that isn't dimmed");

// Slides follow the transition of their master.
deck.SlideMaster.SlideShowTransition.EntryEffect = 3845;
same(slide.SlideShowTransition.EntryEffect, 3845, "transition of the master");
slide.SlideShowTransition.Duration = 3;
slide.SlideShowTransition.Speed = 3;
same([slide.SlideShowTransition.Speed, slide.SlideShowTransition.Duration], "3,3", "a speed leaves the length that was set");

// Several slides at once; what is switched off comes back as it was.
const more = deck.Slides.Add(2, vyLayoutObject), both = deck.Slides.Range([1, 2]).SlideShowTransition;
more.SlideShowTransition.EntryEffect = 257;
same([both.EntryEffect, both.AdvanceOnClick, both.SoundEffect.Type], "-2,-1,0", "transitions that differ");
both.EntryEffect = 1793;
both.LoopSoundUntilNext = true;
both.SoundEffect.Name = "Applause";
same([slide.SlideShowTransition.EntryEffect, more.SlideShowTransition.SoundEffect.Name, more.SlideShowTransition.LoopSoundUntilNext],
    "1793,applause.wav,-1", "one transition for both");
more.SlideShowTransition.SoundEffect.Name = "camera.wav";
more.SlideShowTransition.Duration = 3;
same([both.SoundEffect.Type, both.SoundEffect.Name, both.Duration], "-2,,0.5", "sounds and durations that differ");
more.SlideShowTransition.AdvanceTime = 4;
same(more.SlideShowTransition.AdvanceOnTime, 0, "a time that nobody switched on");
for (const on of [true, false, true])
    more.SlideShowTransition.AdvanceOnTime = on;
same([more.SlideShowTransition.AdvanceTime, both.AdvanceOnTime, both.AdvanceTime], "4,-2,-2", "the time after it was off");
both.SoundEffect.Type = 0;
more.Delete();

// Texts and diagrams that are taken apart
const apart = deck.Slides.Add(2, vyLayoutBlank), moving = apart.TimeLine.MainSequence, words = apart.Shapes.AddTextbox(1, 10, 10, 100, 100);
words.TextFrame.TextRange.Text = "a\rb";
const kept = moving.AddEffect(words, 10, 0, 1), leaving = moving.AddEffect(words, 22, 0, 1, true), pace = kept.Timing;
moving.ConvertToBuildLevel(kept, 1);
pace.Duration = 3;
same([kept.EffectType, kept.Timing.Duration, leaving.EffectType, moving.Count], "10,3,22,4", "effects that live on by paragraphs");
fails(() => moving.AddEffect(words, 66).Behaviors.Item(1).SetEffect.To = "nonsense", "a colour that no file can hold");
words.Delete();
const diagram = apart.Shapes.AddSmartArt(Application.SmartArtLayouts.Item(1), 50, 50, 400, 300), points = () => diagram.SmartArt.AllNodes;
while (points().Count > 1)
    points().Item(2).Delete();
moving.AddEffect(diagram, 10, 1);
points().Add();
same([moving.Count, moving.Item(1).EffectInformation.BuildLevel], "2,1", "a second point of an animated diagram");
points().Item(2).Delete();
same(moving.Count, 1, "the effects of what is left of it");

// A diagram comes as the text did that it was made of, or the empty place that it fills, and is clicked on in its stead.
for (const text of ["a\rb", ""]) {
    const page = deck.Slides.Add(2, vyLayoutObject), place = page.Shapes(2), cover = page.Shapes.AddShape(1, 0, 0, 9, 9);
    place.TextFrame.TextRange.Text = text;
    page.TimeLine.MainSequence.AddEffect(place, 22, text ? 2 : 0, 1);
    page.TimeLine.MainSequence.AddEffect(cover, 10);
    page.TimeLine.InteractiveSequences.Add(-1).AddEffect(cover, 61, 0, 4).Timing.TriggerShape = place;
    text ? place.ConvertTextToSmartArt(Application.SmartArtLayouts(1)) : page.Shapes.AddSmartArt();
    const own = page.Shapes(2), [clicks] = page.TimeLine.InteractiveSequences;
    same([own.HasSmartArt, ...[...page.TimeLine.MainSequence].map(effect => effect.Shape.Id), clicks.Item(1).Timing.TriggerShape.Id],
        [-1, own.Id, ...(text ? [own.Id] : []), cover.Id, own.Id], "what moves and is clicked on after " + JSON.stringify(text) + " became a diagram");
    page.Delete();
}
{
    // Where the points of a text came one by one, those of its diagram do, also later ones, in other layouts and as mere shapes.
    const page = deck.Slides.Add(2, vyLayoutObject), text = page.Shapes(2);
    text.TextFrame.TextRange.Text = "a\ra1\rb\rc";
    text.TextFrame.TextRange.Paragraphs(2).IndentLevel = 2;
    page.TimeLine.MainSequence.AddEffect(text, 10, 2, 1).Exit = -1; // of the first one alone
    const layout = name => [...Application.SmartArtLayouts].find(own => own.Id.endsWith(":" + name));
    text.ConvertTextToSmartArt(layout("steps"));
    const art = page.Shapes(2), nodes = () => art.SmartArt.Nodes;
    const wordsOf = name => / \d+$/.test(name) ? ">" : name.replace(/^.*: *| /g, "");
    const clicks = () => [...page.TimeLine.MainSequence].map(effect => (effect.Timing.TriggerType === 1 ? "|" : "") + wordsOf(effect.DisplayName)).join("");
    for (const [change, moved] of [
        [() => {}, "|aa1|b>|c>"],
        [() => nodes().Item(2).AddNode(1).TextFrame2.TextRange.Text = "d", "|aa1|b>|d>|c>"],
        [() => art.SmartArt.SetLayout(layout("organisation")), "|aa1>|b|d|c"],
        [() => art.SmartArt.SetLayout(layout("target")), "|>>aa1|>>b|>>d|>>c"],
        [() => art.SmartArt.SetLayout(layout("steps")), "|aa1|b>|d>|c>"],
        [() => nodes().Item(2).ReorderUp(), "|b|aa1>|d>|c>"],
        [() => nodes().Item(1).Delete(), "|aa1|d>|c>"],
        [() => art.Ungroup(), "|aa1|d>|c>"],
    ]) {
        change();
        same(clicks(), moved, "clicks after " + change);
    }
    page.Delete();
}
apart.Delete();

// Pasted shapes go as far as before, however large the page is.
const road = deck.Slides.Add(2, 12), car = road.Shapes.AddShape(1, 0, 0, 50, 20), wide = Application.Presentations.Add(0);
const driven = page => [...page.TimeLine.MainSequence.Item(1).Behaviors].find(part => part.Type === 1).MotionEffect;
const reach = page => driven(page).Path.match(/[\d.]+/g).slice(2, 4).map((part, i) =>
    Math.round(part * (i ? page.Parent.PageSetup.SlideHeight : page.Parent.PageSetup.SlideWidth)));
road.TimeLine.MainSequence.AddEffect(car, 121);
driven(road).Path = "M 0 0 L 0.5 0.25";
wide.PageSetup.SetSlideDimensions(1920, 540, 0);
car.Copy();
wide.Slides.Add(1, 12).Shapes.Paste();
same(reach(wide.Slides(1)), reach(road), "how far a pasted car drives");
wide.Close();
road.Delete();

// A way over a chart leads from and to the same bars in another layout.
const trip = deck.Slides.Add(2, vyLayoutObject), bars = trip.Shapes.AddChart(51), bus = trip.Shapes.AddShape(1, bars.Left + 100, bars.Top + 100, 50, 20);
const part = () => Math.round(100 * reach(trip)[0] / bars.Width);
trip.TimeLine.MainSequence.AddEffect(bus, 121);
driven(trip).Path = "M 0 0 L 0.5 0";
const whole = [part(), bars.Width];
trip.Layout = vyLayoutTwoObjects;
same([part(), bars.Width < whole[1]], [whole[0], true], "how far a bus drives over a chart");
trip.Delete();

// A sound that is to play by itself doesn't wait for a click that it had.
const aside = deck.Slides.Add(2, 12), sound = aside.Shapes.AddMediaObject(Application.Service("{9FAD2E47-05F3-4AB3-8585-1EA6C4858C02}").Item(1).Path);
sound.AnimationSettings.Animate = -1;
const starts = () => [...aside.TimeLine.MainSequence].map(effect => effect.EffectType + " " + effect.Timing.TriggerType).join();
for (const [wanted, expected] of [[-1, "83 3"], [0, ""]]) {
    sound.AnimationSettings.PlaySettings.PlayOnEntry = wanted;
    same([sound.AnimationSettings.PlaySettings.PlayOnEntry, starts()], [wanted, expected], "start of a sound");
}
// The slide stays for what is heard of it.
sound.MediaFormat.EndPoint = 500;
sound.AnimationSettings.PlaySettings.PlayOnEntry = -1;
const heard = () => aside.TimeLine.MainSequence.Item(1).Timing.Duration, cutOnce = heard();
sound.MediaFormat.StartPoint = 100;
same([cutOnce, heard()], "0.5,0.4", "how long a sound plays that was cut");
same(aside.TimeLine.MainSequence.AddEffect(sound, 83, 0, 1, false, -1).Timing.Duration, 0.4, "how long it plays once more");
aside.Delete();

// Music over several slides ends with the same one, whether a slide is moved, or cut and pasted there.
{
    const spans = take => {
        const songs = Application.Presentations.Add(0);
        for (let i = 1; i <= 6; ++i)
            songs.Slides.Add(i, 12);
        const song = songs.Slides(2).Shapes.AddMediaObject(Application.Service("{9FAD2E47-05F3-4AB3-8585-1EA6C4858C02}").Item(1).Path, true, false);
        song.AnimationSettings.PlaySettings.MediaNodeValue = 3;
        const found = [[3, 4], [4, 3], [2, 1], [1, 2], [5, 3], [3, 5], [4, 6], [6, 4]].map(([from, to]) => {
            take(songs, from, to);
            return [...songs.Slides].flatMap(slide => [...slide.Shapes]).map(shape => shape.AnimationSettings.PlaySettings.MediaNodeValue).join();
        });
        songs.Close();
        return found.join(" ");
    };
    const moved = spans((songs, from, to) => songs.Slides(from).MoveTo(to));
    same(spans((songs, from, to) => { songs.Slides(from).Cut(); songs.Slides.Paste(to); }), moved, "music after slides were cut and pasted");
    same(moved.split(" ").filter((span, i) => i % 2).join(), "3,3,3,3", "music after slides went there and back");
}

// Old files say that a text moves with its box as a whole. It needs no second effect when the box is painted.
const old = Application.Presentations.Add(0), sign = old.Slides.Add(1, 12).Shapes.AddShape(1, 100, 100, 200, 80);
sign.TextFrame.TextRange.Text = "Stop";
old.Slides(1).TimeLine.MainSequence.AddEffect(sign, 10);
old.SaveAs(arguments[0] + "/old.ppt");
old.Close();
const reread = Application.Presentations.Open(arguments[0] + "/old.ppt").Slides(1);
reread.Shapes.Item(1).Fill.ForeColor.RGB = 255;
same(reread.TimeLine.MainSequence.Count, 1, "effects of a painted box");

// All of it comes back from a file.
settings.Animate = true;
const before = order(), file = arguments[0] + "/animations.pptx";
deck.SaveAs(file);
deck.Close();
const again = Application.Presentations.Open(file).Slides.Item(1).TimeLine;
same([...again.MainSequence].map(effect => effect.EffectType + (effect.Exit ? "x" : "")).join(" "), before, "effects in the file");
same(again.InteractiveSequences.Count, 1, "triggers in the file");
