// Descriptions of tables in the tests, on the caller's connection to a server of any edition. MINE.SALES is the
// table that others are based on.
#pragma once

#include "QRVHRXTableDescr.h"
#include "dbmanager/manager.h"

struct Server {
  const char *product, *release;
};
constexpr Server serial1Server = {"HRX/TEST", "01.00.0000"}, serial2Server = {"HRX/TEST", "02.01.0000"},
                 version5Server = {"HRX/TEST", "05.00.0000"}, version52Server = {"HRX/TEST", "05.02.0000"},
                 version6Server = {"HRX/TEST", "06.01.0000"},
                 parallel11Server = {"HRX/8800 ZKW", "01.01.0000"},
                 parallel12Server = {"HRX/8800 ZKW", "01.02.0000"}, mainframeServer = {"HRX", "05.01.0000"};

class OutputTest : public ManagerTest {
protected:
  OutputTest() {
    run({"CREATE TABLE MINE.SALES (ID INTEGER NOT NULL, NAME VARCHAR(30), PRICE DECIMAL(7, 2))",
         "CREATE UNIQUE INDEX MINE.BY_ID ON MINE.SALES (ID)",
         "CREATE INDEX MINE.BY_PRICE ON MINE.SALES (PRICE DESC)"});
  }
  ~OutputTest() override {
    while (QRVMsg::instanceExists()) QRVMsg::exit();
    unsetenv("HRX_PRODUCT");
    unsetenv("HRX_RELEASE");
  }

  // Later connections find the same server.
  void connectTo(const Server &server) {
    ivConnected.reset();
    setenv("HRX_PRODUCT", server.product, true);
    setenv("HRX_RELEASE", server.release, true);
    ASSERT_TRUE(ivConnected.emplace(caller));
  }
  // A table of the caller, with some of the columns of SALES.
  QRVHRXTableDescr describe(const char *name, const std::vector<QRVHRXTableDescr::Column> &columns) {
    return describe(caller, "MINE", name, columns);
  }
  QRVHRXTableDescr describe(QRVHRXDatabaseDescrCS &in, const char *schema, const char *name,
                            const std::vector<QRVHRXTableDescr::Column> &columns) {
    QRVHRXTableDescr sales(caller), table(in);
    EXPECT_TRUE(sales.setName("MINE", "SALES") && sales.addColumns(columns) && table.setName(schema, name));
    for (const QRVHRXColumnDescr &column : sales.columns()) table.addColumn(column);
    return table;
  }
  // On the parallel edition, all tables that there are now: by the columns for which the SQL gives a place in the key.
  void partitionBy(const std::string &place) {
    connectTo(parallel11Server);
    freeze("SYSVYK.SYSTABLES");
    freeze("SYSVYK.SYSCOLUMNS");
    run({"UPDATE SYSVYK.SYSTABLES SET NGNAME = 'NG1'", "UPDATE SYSVYK.SYSCOLUMNS SET PARTKEYSEQ = " + place});
    caller.commit(true);
  }

  QRVHRXDatabaseDescrCS caller{QRVHRXDatabaseDescrCS::ofCaller};

private:
  std::optional<QRVDatabaseUse> ivConnected;
};
