"""What the pages leave to the reader in words."""
import shutil

WORDS = {
    "how-do-i": "`write_hill` of your own",
    "widgets": "`hand` and `table` are two lists in `ui`",
}


def make(page, names):
    names.update({"how-do-i": write_hills, "widgets": deal_cards}.get(page, lambda **names: {})(**names))


def write_hills(**names):
    def write_hill(name):
        for suffix in "gim", "mesh", "mtg":
            shutil.copy("res/camp/crate." + suffix, "res/%s.%s" % (name, suffix))
    return {"write_hill": write_hill}


def deal_cards(cc, ccui, ui, **names):
    """Four cards in the hand."""
    hand, table = ccui.ListView.create(), ccui.ListView.create()
    for left, cards in (0, hand), (66, table):
        cards.setContentSize(cc.Size(30, 64))
        cards.setPosition(left, 300)
        ui.addChild(cards)
    for _ in range(4):
        card = ccui.Button.create("menu/button.png")
        card.setScale9Enabled(True)
        card.setContentSize(cc.Size(30, 16))
        hand.pushBackCustomItem(card)
    return {"hand": hand, "table": table, "card": card}
