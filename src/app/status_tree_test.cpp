#include "app/status_tree.h"

#include <gtest/gtest.h>

#include "platform/system/text/text.h"

namespace {

std::string Outline(const std::vector<StatusTree::Node>& nodes) {
  std::string out;
  for (const StatusTree::Node& node : nodes) {
    out += WideToUtf8(node.label.View()) + "=" + WideToUtf8(node.state.View());
    out += node.nodes.empty() ? " " : "(" + Outline(node.nodes) + ") ";
  }
  return out;
}

TEST(StatusTree, KnowsWhatIsToldOfItsDevices) {
  StatusTree tree;
  ASSERT_TRUE(
      ReadStatusTree("<tree><id>A</id><type>BYCONNECTION</type>"
                     "<image><imageId>broken</imageId><image64>damaged</image64></image><devices>"
                     "<device><id>1</id><type>COM_RS</type><name>beta</name><info>"
                     "<text><textStr>One</textStr><textStr>: 1</textStr></text><other/>"
                     "<text><textStr>Two</textStr></text><imageId>large</imageId></info></device>"
                     "<x><id>2</id><name>?</name><complexName><text><textStr>Alpha</textStr></text>"
                     "</complexName></x></devices>"
                     "<views><view><id>A</id></view></views>"
                     "<root><device><id>1</id><imageId>ok</imageId><device><id>9</id></device>"
                     "<device><id>8</id><text><textStr>Sensor</textStr></text></device></device>"
                     "<device><id>2</id><imageId>lost</imageId></device></root></tree>",
                     tree));
  EXPECT_EQ(Outline(tree.nodes), "beta=ok(?= Sensor= ) Alpha=lost ");
  EXPECT_EQ(tree.devices[L"1"].text, L"One: 1\r\n\r\nTwo");
  EXPECT_EQ(tree.devices[L"1"].picture, L"large");
  EXPECT_TRUE(tree.pictures[L"broken"].IsEmpty());
  EXPECT_EQ(tree.views[0].text, L"?");
  for (const char* damaged : {"", "<tree>", "404"}) EXPECT_FALSE(ReadStatusTree(damaged, tree));
}

}  // namespace
