performance.mark('eval begins')
