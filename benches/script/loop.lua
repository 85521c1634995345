local sum = 0
for i = 1, 20000000 do
    if i % 3 == 0 then sum = sum + i * 2 end
end
local n = 0
while n < 10000000 do n = n + 1 end
print(sum + n)
