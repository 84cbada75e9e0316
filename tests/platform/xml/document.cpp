#include "platform/xml/document.h"

#include "platform/files/files.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

XmlDocument parsed(std::string_view content) {
    const ScratchFolder folder;
    XmlDocument document;
    EXPECT_TRUE(document.load(folder.write("a.xml", content))) << content;
    return document;
}

} // namespace

TEST(XmlDocument, FindsByPathInDocumentOrder) {
    const XmlDocument document = parsed("<!DOCTYPE S [<!ENTITY e SYSTEM 'file:///etc/passwd'>]>"
                                        "<S> <T Name='a'>x<!-- no --><U> y</U></T> <T Name='b'/><W><T>&e;</T></W></S>");
    EXPECT_EQ(document.findAll("//T").size(), 3u);
    EXPECT_EQ(document.findAll("S/T").size(), 2u);
    const XmlNode first = document.root().find("./T");
    EXPECT_EQ(first.text(), "x y");
    EXPECT_EQ(first.firstChildText(), "x");
    EXPECT_EQ(first.attribute("Name"), "a");
    EXPECT_EQ(first.attribute("name"), "");
    EXPECT_EQ(document.root().find("./T[2]/@Name").text(), "b");
    EXPECT_EQ(document.root().firstChildText(), "");
    EXPECT_EQ(document.find("//W").text(), "&e;") << "nothing outside is read";
    EXPECT_FALSE(document.root().find("./t"));
    EXPECT_THROW(document.find("//["), XmlError);
}

TEST(XmlDocument, EmptyNodesThrow) {
    const XmlNode none = XmlDocument().root();
    try {
        none.find("./A");
        FAIL();
    } catch (const XmlError& error) {
        EXPECT_EQ(error.code, 0x80004003u);
    }
    EXPECT_THROW(none.add("A"), XmlError);
    EXPECT_THROW(none.text(), XmlError);
}

TEST(XmlDocument, RefusesWhatIsNoDocument) {
    const ScratchFolder folder;
    XmlDocument document;
    EXPECT_FALSE(document.load(folder / "missing.xml"));
    for (const char* content : {"", "<a>", "<a/><b/>", "<a/>text", "text<a/>", "<a></b>", "<?xml version='1.0'?>"})
        EXPECT_FALSE(document.load(folder.write("a.xml", content))) << content;
}

TEST(XmlDocument, ReadsTheDeclaredEncoding) {
    EXPECT_EQ(parsed("<?xml version='1.0' encoding='ISO-8859-1'?><a>H\xF6he</a>").root().text(), "Höhe");
    EXPECT_EQ(parsed("\xEF\xBB\xBF<a>Höhe</a>").root().text(), "Höhe");
    EXPECT_EQ(parsed(std::string_view("\xFF\xFE<\0a\0>\0\xF6\0<\0/\0a\0>\0", 18)).root().text(), "ö");
}

TEST(XmlDocument, WritesWhatWasBuilt) {
    XmlDocument document;
    document.addInstruction("xml", "version='1.0' encoding='iso-8859-1'");
    document.addInstruction("xml-stylesheet", "href='" + xmlEscaped("a&'b.xsl\x01") + "'");
    const XmlNode root = document.addRoot("Info");
    root.add("Name", "Höhe > 5 € \x01");
    root.add("Empty").setAttribute("b", "1");
    root.find("./Empty").setAttribute("a", "\"2\"");
    root.find("./Empty").setAttribute("b", "3");
    EXPECT_THROW(document.addRoot("Second"), XmlError);
    const std::string body = "<Info><Name>H\xF6he &gt; 5 &#8364; </Name><Empty b=\"3\" a=\"&quot;2&quot;\"/></Info>";
    EXPECT_EQ(document.text(), "<?xml version='1.0' encoding='iso-8859-1'?>"
                               "<?xml-stylesheet href='a&amp;&apos;b.xsl'?>" +
                                   body);

    const ScratchFolder folder;
    document.removeInstruction("xml-stylesheet");
    document.save(folder / "a.xml");
    XmlDocument again;
    ASSERT_TRUE(again.load(folder / "a.xml"));
    EXPECT_EQ(again.text(), "<?xml version=\"1.0\" encoding=\"iso-8859-1\"?>" + body);
    EXPECT_THROW(document.save(folder / "missing\\a.xml"), XmlError);
}

TEST(XmlDocument, DeclarationsWithQuotesInsideLoadAgain) {
    const std::string text = R"(<?xml version="1.0" note='5" wide'?><a/>)";
    EXPECT_EQ(parsed(text).text(), text);
}

TEST(XmlDocument, VariantsConvertLikeTheHost) {
    EXPECT_EQ(variantBool("TRUE"), true);
    EXPECT_EQ(variantBool("-1"), true);
    EXPECT_EQ(variantBool("0.0"), false);
    EXPECT_EQ(variantBool("yes"), std::nullopt);
    EXPECT_EQ(variantInteger(" 2.5 "), 2);
    EXPECT_EQ(variantInteger("3.5"), 4);
    EXPECT_EQ(variantInteger("3000000000"), std::nullopt);
    EXPECT_EQ(variantInteger("1 m"), std::nullopt);
}

TEST(XmlDocument, NumbersHaveNoExponent) {
    EXPECT_EQ(xmlNumber(1.9e-28), "0");
    EXPECT_EQ(xmlNumber(-1e-12), "0");
    EXPECT_EQ(xmlNumber(-12.1 * 3), "-36.3");
    EXPECT_EQ(xmlNumber(1e20), "100000000000000000000");
}
