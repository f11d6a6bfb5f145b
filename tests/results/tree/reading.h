// A test that reads tree models.
#pragma once

#include <sstream>

#include "QRVDTreeClassifier.h"
#include "messaging/raised.h"
#include "results/pmml.h"
#include "results/tree/trees.h"

// Holds the model under test. It is null until startAnew() or read() has run, so nothing may use
// it before.
class TreeReadingTest : public RaisingTest {
protected:
  void startAnew() {
    model = std::make_unique<QRVDTreeClassifier>(std::make_shared<QRVDTreeGlobal>());
    hasScoreDistributions = 1;
  }
  short read(const std::string &text) {
    startAnew();
    // Passing true lets the model take its fields from the text. The reader sets the flag to 0 if
    // distributions are lacking, hence its reset to 1 before each read.
    return model->readTreeXML(parsed(text), hasScoreDistributions, true);
  }
  // Each node with its score and its counts of the training: "lo(28 12)", children in brackets.
  std::string nodes() const {
    std::ostringstream out;
    const auto enter = [&](const QRVDTreeNodeCl &node) {
      // The label is a class id kept as a number, so this suits classification trees only.
      out << model->classFeature().ivHashTable.textOf(static_cast<int>(node._label));
      for (int id = 0; id < node.groups(); ++id) out << (id == 0 ? '(' : ' ') << node._modelGrpCounts[id];
      out << (node.isLeaf() ? ")" : ")[");
      return true;
    };
    // Leaves close their parenthesis on entering; the bracket of an inner node closes here, after
    // its children.
    qrvWalkTree(std::as_const(*model->ivRoot), enter,
                [&](const QRVDTreeNodeCl &node) { out << (node.isLeaf() ? "" : "]"); });
    return out.str();
  }

  std::unique_ptr<QRVDTreeClassifier> model;
  int hasScoreDistributions = 1;
};
