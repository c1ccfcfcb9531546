"""What the roads share that separate the teeth of scans."""
from driving import find, press

__all__ = ["choose_tooth", "middle", "on_view", "separate"]

CHART = {47: (0.187, 0.243), 46: (0.22, 0.4), 45: (0.273, 0.541), 37: (0.787, 0.243), 31: (0.52, 0.82)}
CHART |= {17: (0.17, 0.72), 15: (0.23, 0.463), 24: (0.7, 0.367), 25: (0.73, 0.463)}


def middle(tooth):
    """Of its biting surface."""
    return [a + b * tooth["crownHeight"] for a, b in zip(tooth["cervix"], tooth["axis"])]


def on_view(place, upper=False):
    """Where a place of the jaw is seen, from above or from below, as a fraction of the view."""
    view = find(kind="x3DViewWidget")["rect"]
    x, y = (733 + 8.1 * place[0], 238 + 8.1 * place[1]) if upper else (733 + 8.7 * place[0], 611 - 8.7 * place[1])
    return (x - view["x"]) / view["w"], (y - view["y"]) / view["h"]


def choose_tooth(fdi, window=None):
    press("gwUpperJaw" if fdi < 30 else "gwLowerJaw", window=window, at=CHART[fdi])


def separate(places, *order):
    """Clicks on the teeth, whose places go by their numbers."""
    for fdi in order:  # after a click the next tooth is chosen
        if fdi in CHART:
            choose_tooth(fdi)
        press(kind="x3DViewWidget", at=on_view(places[fdi], fdi < 30))
