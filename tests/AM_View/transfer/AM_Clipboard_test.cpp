// Clipboard items: their types, contents, promises and files.
#include "AM_Files/AM_FileArchive.h"
#include "AM_View/transfer/AM_ClipboardFormats.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "AM_View/transfer/AM_DragDrop.h"
#include "AM_View/transfer/AM_Materialization.h"
#include "support/TestFolder.h"
#include "support/TraceText.h"
#include "support/editor/FakeDisplay.h"

#include <fstream>
#include <gmock/gmock.h>
#include <sys/stat.h>

namespace AM_Clipboard_test {

using namespace AM_Clipboard;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

// Takes clipboard items from their making to their use by another editor or program. Items hold
// values, paths or promises; addItemsToDataObject turns them into a data source, a FakeClipboard
// carries it, and readItemsFromDataObject builds items again on the other side. The two list
// identities serve as the receiving lists that decide which presets fit. Real files are written
// below testFolder, because several promises and checks work on the disk.
const ListIdentity patches{Type::patch, "Vantor-1", "Vantor-1", "main", {Type::tolvanePreset}};
const ListIdentity filters{Type::modulePreset, "Vantor-1", "Vantor-1", "VCF", {Type::modulePreset}};

// The stream is a temporary and closes at the end of its statement, so the text is on disk before
// the path is returned. The default text is a preset header from which a reader can learn the
// product.
Path put(const Path& file, const std::string& text = "#AM=Vantor-5\n#cm=main\n") {
    fs::create_directories(file.parent_path());
    std::ofstream(file) << text;
    return file;
}

Item presetOf(const ListIdentity& list, const Path& file) {
    Item item = Item::fromPath(file, list.acceptedTypes.front());
    item.addCompatibilityInfo(list);
    return item;
}

// The promise keeps only the pointer to the name, so the text must outlive the item; string
// literals do. The file appears in whatever folder the caller of the promise supplies.
Item promisedFile(const char* name) {
    Item item;
    item.addPromise([name](const Item&, const Path& folder) { return put(folder / name); },
                    Type::tolvanePreset);
    return item;
}

// Sends a source through a whole transfer. The returned items outlive the fake clipboard they were
// read from.
Clipboard contentOf(const AM_DataSource& source) {
    FakeClipboard system;
    system.write(source);
    Clipboard content;
    readItemsFromDataObject(system.read(chooseReadableFormats), content);
    return content;
}

TEST(ClipboardTypes, ListTheKindsBelowOne) {
    const auto numbers = [](const std::vector<Type>& types) {
        std::vector<int> list;
        for (const Type type : types)
            list.push_back(static_cast<int>(type));
        return list;
    };
    // With true the list has three more kinds, 6, 7 and 13, while the others keep their order.
    EXPECT_THAT(numbers(getSubTypes(Type::preset, true)),
                ElementsAre(6, 8, 7, 9, 10, 11, 12, 13, 14, 15));
    EXPECT_THAT(numbers(getSubTypes(Type::preset, false)), ElementsAre(8, 9, 10, 11, 12, 14, 15));
    EXPECT_TRUE(getSubTypes(Type::none, true).empty());
    // A number outside the known kinds must get an answer too, not an access beyond a table.
    EXPECT_FALSE(isTextType(Type{99}));
}

TEST(ClipboardItems, GiveTheirContentFromValuesPromisesAndFiles) {
    EXPECT_FALSE(Item().getData());
    EXPECT_FALSE(Item().getText());

    const Path file = put(testFolder() / "scale.tun", "notes");
    EXPECT_EQ(Item::fromPath(file, Type::tuning).getText(), "notes");
    // The same file gives no text here: with false as second argument the item doesn't turn to its
    // file.
    EXPECT_FALSE(Item::fromPath(file, Type::tuning).getText({}, false));
    EXPECT_FALSE(Item::fromPath(file, Type::patch).getText()) << "a patch is no text";
    EXPECT_EQ(Item::fromPath(file, Type::patch).getData().value().size(), 5u);

    Item item;
    // The text promise comes first and yields nothing. getText stops there and doesn't fall back
    // to the bytes behind it, while getData still finds them.
    item.addTextPromise([](const Item&) { return std::nullopt; }, Type::json);
    item.addData({'{', '}'}, Type::json);
    EXPECT_FALSE(item.getText()) << "the first representation decides";
    EXPECT_EQ(item.getData(), (Bytes{'{', '}'}));
}

TEST(ClipboardItems, ForgetAPromiserThatHasGone) {
    struct Writer : Promiser {
        std::optional<std::string> promiseText(const Item&, Type) override { return "late"; }
    };
    Item item;
    {
        // The writer dies at the end of this block while the item lives on. The item must notice
        // that, or the last getText would call a destroyed object.
        Writer writer;
        item.addPromise(writer, Kind::text, Type::text);
        EXPECT_EQ(item.getText(), "late");
        Item unkept;
        unkept.addPromise(writer, Kind::data, Type::patch);
        EXPECT_FALSE(unkept.getData()) << "it writes texts only";
    }
    EXPECT_FALSE(item.getText());
}

TEST(ClipboardContents, FindTheItemsOfATypeInTheirOrder) {
    Clipboard content;
    for (const Type type : {Type::tuning, Type::patch, Type::tuning})
        content.addItem(Item::fromPath("/nowhere", type));
    // The result holds pointers to the stored items, so the comparison is by address and would
    // fail for copies.
    EXPECT_EQ(content.findItems({.types = {Type::tuning}}),
              (std::vector{&content.items()[0], &content.items()[2]}));
}

TEST(ClipboardContents, OfferAListOnlyThePresetsThatFitIt) {
    ListIdentity stranger = patches;
    stranger.subProduct = "Other";
    Clipboard content;
    content.addItem(presetOf(stranger, "/stranger"));
    content.addItem(presetOf(filters, "/filter"));
    content.addItem(Item::fromPath("/nameless", Type::tolvanePreset));
    // This item fits the list but has no path yet. It therefore passes the compatibility check and
    // is still missing from the preset paths below.
    content.addItem(promisedFile("promised")).addCompatibilityInfo(patches);
    content.addItem(presetOf(patches, "/ours")).addPath("/ours.fxp", Type::vst2Preset);

    std::vector<Error> errors;
    for (const Item& item : content.items())
        errors.push_back(item.checkCompatibility(patches));
    EXPECT_THAT(errors, ElementsAre(Error::otherProduct, Error::otherModule, Error::incompatible,
                                    Error::none, Error::none));
    EXPECT_THAT(content.getPresetPaths(patches), ElementsAre("/ours"));
    // The order of the wanted types decides, not the order in which paths were added: the .fxp
    // path came second but its type is asked for first.
    EXPECT_THAT(content.getPresetPaths(patches, {{Type::vst2Preset, Type::tolvanePreset}}),
                ElementsAre("/ours.fxp"));
    EXPECT_THAT(content.getCompatiblePaths({Kind::file}, &filters), ElementsAre("/filter"));
    // The four are stranger, filter, nameless and ours; the two paths of the last count as one
    // item.
    EXPECT_EQ(content.countItems({.kind = Kind::file, .promised = false}), 4u);
}

TEST(Materializations, DeleteWhatTheyWroteAndNothingElse) {
    const Item promised = promisedFile("new.qpf");
    Path written;
    {
        Materialization record(promised, Type::tolvanePreset, false);
        written = record.materialize().value();
        // A second call returns the first result instead of writing again. The folder is open to
        // its owner alone and goes with the record when the block ends.
        EXPECT_EQ(record.materialize(), written);
        EXPECT_EQ(fs::status(written.parent_path()).permissions(), fs::perms::owner_all);
    }
    EXPECT_FALSE(fs::exists(written.parent_path()));

    const Path usersOwn = put(testFolder() / "Leads/own.qpf");
    Item existing;
    // This promise ignores the folder it is offered and names a file that already exists. The
    // record is a temporary and is gone by the next line, yet the file must remain.
    existing.addPromise([&](const Item&, const Path&) { return usersOwn; }, Type::tolvanePreset);
    EXPECT_EQ(Materialization(existing, Type::tolvanePreset, false).materialize(), usersOwn);
    EXPECT_TRUE(fs::exists(usersOwn));
}

TEST(Materializations, UnpackPackedFoldersAndRefuseDamagedOnes) {
    AM_FileArchive::ZIP::Writer writer(".zip");
    // The archive has to be closed before it is read, so close ends the chain and runs only if the
    // earlier steps succeeded.
    ASSERT_TRUE(writer.create(testFolder() / "Pads.zip") &&
                writer.addFile("a.qpf", put(testFolder() / "a.qpf"), false) && writer.close());
    const Item packed = Item::fromPath(testFolder() / "Pads.zip", Type::packedFolder);
    Materialization record(packed, Type::packedFolder, true);
    const Path folder = record.materialize().value();
    EXPECT_EQ(folder.filename(), "Pads");
    EXPECT_TRUE(fs::exists(folder / "a.qpf"));

    const Item damaged = Item::fromPath(put(testFolder() / "Bad.zip"), Type::packedFolder);
    EXPECT_FALSE(Materialization(damaged, Type::packedFolder, true).materialize());
}

TEST(ClipboardFormats, CarryPresetsFromOneEditorToAnother) {
    Clipboard copied;
    copied.addItem(presetOf(patches, "/a.qpf"));
    copied.addItem(presetOf(patches, "/b.unknown"));
    copied.addItem(presetOf(patches, testFolder()));
    const AM_DataSource source = addItemsToDataObject(copied, Transfer::copy);
    EXPECT_EQ(source.data.size(), 3u);

    const Clipboard pasted = contentOf(source);
    // Three presets leave and two items arrive: the file with the unknown ending is dropped, and
    // the directory comes back as a folder although it was marked as a preset.
    EXPECT_EQ(pasted.items().size(), 2u);
    EXPECT_THAT(pasted.getPresetPaths(patches), ElementsAre("/a.qpf"));
    EXPECT_EQ(pasted.getPath(Type::folder), testFolder());
}

TEST(ClipboardFormats, PromiseCopiesOfAnotherEditorsFolders) {
    put(testFolder() / "library/Pads/a.qpf");
    Clipboard copied;
    Item& folder = copied.addItem(Item::fromPath(testFolder() / "library/Pads", Type::folder));
    folder.addCompatibilityInfo(patches);
    // The database path marks the folder as part of a library. The receiver then gets a promise of
    // a copy, not the path itself, and each resolving makes a new copy: 'Pads', then 'Pads 1'.
    folder.addText("Pads", Type::folderDatabasePath);

    const Clipboard pasted = contentOf(addItemsToDataObject(copied, Transfer::copy));
    EXPECT_FALSE(pasted.getPath(Type::folder));
    EXPECT_EQ(pasted.items().at(0).resolvePromise(testFolder()), testFolder() / "Pads");
    EXPECT_EQ(pasted.items().at(0).resolvePromise(testFolder()), testFolder() / "Pads 1");
    EXPECT_TRUE(fs::exists(testFolder() / "Pads 1/a.qpf"));
}

TEST(ClipboardFormats, KeepPromisedFilesUntilTheNextTransferOfTheirKind) {
    Clipboard content;
    content.addItem(promisedFile("a.qpf"));
    const Path copied = addItemsToDataObject(content, Transfer::copy).files.at(0);
    const Path dragged = addItemsToDataObject(content, Transfer::drag).files.at(0);
    // A new drag removes the files of the drag before it. The files of the copy stay, since they
    // may still be pasted.
    addItemsToDataObject(content, Transfer::drag);
    EXPECT_TRUE(fs::exists(copied));
    EXPECT_FALSE(fs::exists(dragged));
}

TEST(ClipboardFormats, IdentifyOtherProgramsFilesAndSurviveHostileOffers) {
    const Path pipe = testFolder() / "pipe.qpf";
    // Opening a pipe for reading would wait for a writer that never comes, so the reader has to
    // sort it out beforehand.
    ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
    const Clipboard files = contentOf({{pipe, "/missing.qpf", put(testFolder() / "a.qpf")}, {}});
    ASSERT_EQ(files.items().size(), 1u);
    EXPECT_EQ(files.getText(Type::subProduct), "Vantor-5");

    const auto textOf = [](const char* format, const std::string& bytes) {
        return contentOf({{}, {{"text/plain", "worse"}, {format, bytes}}}).getText();
    };
    EXPECT_EQ(textOf("STRING", "S\xE4ge"), "Säge");
    // The length of 4 carries the zero byte into the string. The invalid FF becomes a replacement
    // character and the text ends at the zero, so 'b' is lost.
    EXPECT_EQ(textOf("UTF8_STRING", std::string("a\xFF\0b", 4)), "a\uFFFD");
    EXPECT_TRUE(contentOf({{}, {{"application/zip", "PK"}, {"audio/x-wav", ""}}}).isEmpty());

    TraceText trace;
    Clipboard broken;
    // A lone C3 starts a UTF-8 sequence without finishing it. The text is refused with a trace,
    // and the image in the same item still goes out.
    copyTextToClipboard(broken, "\xC3").addText("<svg/>", Type::svgImage);
    EXPECT_THAT(AM_DataOffer(addItemsToDataObject(broken, Transfer::copy).data).formats(),
                ElementsAre("image/svg+xml"));
    EXPECT_THAT(trace.take(), HasSubstr("Failed to add string of type kText"));
}

TEST(ClipboardSessions, CommitWhenTheyEndAndReadOnlyWhatOthersCopied) {
    FakeClipboard system;
    Exchange exchange;
    exchange.setSystemClipboard(&system);
    const auto pasted = [&] { return exchange.startPasteSession()->content().getText(); };

    auto session = exchange.startCopySession();
    copyTextToClipboard(session->content(), "ours");
    EXPECT_EQ(system.changes, 0u);
    session.reset();
    // This session ends at once and empty. It must not count as a change, or it would wipe out
    // what was copied before.
    exchange.startCopySession();
    EXPECT_EQ(system.changes, 1u);
    EXPECT_EQ(pasted(), "ours");
    EXPECT_EQ(system.reads, 0);

    system.write({{}, {{"UTF8_STRING", "theirs"}, {"image/svg+xml", "<svg/>"}, {"image/png", ""}}});
    EXPECT_EQ(pasted(), "theirs");
    EXPECT_EQ(pasted(), "theirs");
    // The first paste reads the system clipboard and the second uses what was kept, because
    // nothing changed in between. Our own copy above needed no reading at all.
    EXPECT_EQ(system.reads, 1);
    EXPECT_THAT(exchange.queryClipboard(), ElementsAre(Type::svgImage, Type::text));
}

TEST(DropDescriptions, PutTheInsertTextInItsPlaceAndTellOfChanges) {
    using AM_DragDrop::DropDescription;
    EXPECT_EQ((DropDescription{1, "Copy to %1 %1", "%1", ""}).text(), "Copy to %1 %1");
    EXPECT_EQ((DropDescription{1, "Copy to %1", "Pads", ""}).text(), "Copy to Pads");
    // The last member names the placeholder, here '{to}'; when empty, '%1' is used. Inserted text
    // isn't searched again, so a placeholder inside it stays as it is.
    EXPECT_EQ((DropDescription{1, "{a} {to}", "{to}}", "to"}).text(), "{a} {to}}");

    AM_DragDrop::SessionCore core;
    const auto changes = [&](const char* message, const char* insert) {
        core.setDescription({1, message, insert, ""});
        return core.takeDescriptionChange();
    };
    EXPECT_TRUE(changes("Copy", "a"));
    EXPECT_FALSE(changes("Copy", "a"));
    EXPECT_TRUE(changes("Copy", "b"));
}

}  // namespace AM_Clipboard_test
