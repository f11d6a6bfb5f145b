-- Every mistake has its own message and changes nothing.
CREATE TABLE T (A INTEGER);
INSERT INTO T VALUES (1), (nonsense);
SELECT "B" FROM T;
SELECT * FROM MISSING;
SELEC 1;
CALL qrv_nothing(1);
CALL qrv_spSetenv('QRV_DEBUG');
CALL qrv_spGetenv('x');
CALL qrv_spSetenv(5, 'x');
CALL qrv_spSetenv((SELECT B FROM T), 'x');
SELECT udf_nothing('');
SELECT udf_getNOColumns();
SELECT COUNT(*) FROM T;
SELECT 'never closed;
