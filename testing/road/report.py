"""A clinician takes pictures of the views into a report of his own, arranges and measures them, and gets a PDF in which a
millimetre of the patient is a millimetre of paper. The project keeps the report."""
import subprocess
from pathlib import Path

from driving import *
from driving.studies import *

home = Path.home()
open_study(size="230x200x190", spacing="0.5")
draw_lower_arch()
press(label="Export")
press("customReportBtn")
press("addImagesBtn")
menu("Add To Report", kind="xViewWidget3D", button="R")
menu("Add Stack To Report", kind="xViewWidget2D", button="R", at=(0.5, 0.5))
picture("report-1-curve")
press("exportButton", window="cprReportDlg")
press("cancelButton", window="cprReportDlg", patience=LOAD)
gone("cprReportDlg")
press("addImagesBtn")
picture("report-2-filled")

# Onto a page of its own, and measured there.
press("addPageBtn")
drag("reportImage", start=(0.5, 0.5), end=(3, 0.5), nth=1)
menu("Add distance", "annotationsBtn")
drag("pageCanvas", start=(0.5, 0.8), end=(0.7, 0.8))
press("commentBtn")
type("commentText", "Check the canal at 36.", window="commentEditor")
press("okButton", window="commentEditor")
gone("commentEditor")
picture("report-3-measured")

pdf = home / "report.pdf"
file_dialog(pdf)
press("saveToPdfBtn")
words = subprocess.run(["pdftotext", pdf, "-"], check=True, stdout=subprocess.PIPE, text=True).stdout
assert "Check the canal at 36." in words and "Sample Patient" in words, words
pages = text("pageLabel")

save_project("Report")
leave()
open_project()
press(label="Export")
press("customReportBtn")
assert text("pageLabel").split("/")[1] == pages.split("/")[1]
picture("report-4-again")
