"""From a new CT to an implant with no curve and no nerve drawn by hand: the program proposes them, the user looks at them
and confirms. Until then nothing says that the implant is clear of the nerve."""
from pathlib import Path

import driving
from driving import *
from driving.studies import *

open_study(size="230x200x190", spacing="0.5")
press(label="Pano")
press(label="Mandible", window="showWarningDialog")
gone("showWarningDialog")
press("btnAssisted")
if not (Path(driving.program.process.args[0]).resolve().parents[1] / "lib/libonnxruntime.so.1").exists():
    assert "AI models not found!" in text(window="showWarningDialog", kind="QLabel")
    raise SystemExit
find("btnAssisted", patience=LOAD)
find("btnDeleteLastPoint", patience=LOAD)
picture("proposal-1-curve")

press(label="Nerve")
press("btnDetectNerves")
find("labelProposed", patience=240)
picture("proposal-2-nerves")

press(label="Implants")
press("implantWizardTeethView", at=(0.772, 0.417))
press("btnApply", window="ImplantLibrary", patience=LOAD)
gone("ImplantLibrary", patience=LOAD)
picture("proposal-3-unconfirmed")
assert text("warningText") == "36 - Implant\nNerve not confirmed\n ", text("warningText")

press(label="Nerve")
for place, nerve in ((0.25, "Left Nerve"), (0.7, "Right Nerve")):
    press("listWidgetNerve", at=(0.5, place))
    find("lineedit_nerve_name", says=nerve)
    picture("proposal-4-" + nerve.split()[0].lower())
    press("btnFinishDrawing")
assert not exists("labelProposed")
press(label="Implants")
picture("proposal-5-confirmed")
assert not exists("warningText") or not text("warningText").strip()
